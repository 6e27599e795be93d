import { launchValues } from '@renderer/lib/desktop'
import type { Platform } from '@shared/launch-values'

const SYSTEM_NAMES: Record<Platform, string> = { win32: 'windows', darwin: 'mac', linux: 'linux' }

/** The value of `X-Quorvel-Client`, such as `desktop-windows@2.4.14`. */
export function getClientPlatformHeader(): string {
  return `desktop-${SYSTEM_NAMES[launchValues.platform]}@${launchValues.appVersion || 'unknown'}`
}

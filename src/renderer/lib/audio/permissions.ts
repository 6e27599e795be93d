import type { MediaAccessStatus } from '@bridge/namespaces/system'
import { desktop } from '@renderer/lib/desktop'

export type ScreenPermission = 'granted' | 'needs-restart' | 'missing'

export interface CapturePermissions {
  microphone: MediaAccessStatus
  screen: ScreenPermission
}

let firstScreenStatus: MediaAccessStatus | undefined

export async function readStatuses(system = desktop.system): Promise<CapturePermissions> {
  const [microphone, screen] = await Promise.all([
    system.checkMediaAccess('microphone'),
    system.checkMediaAccess('screen'),
  ])
  firstScreenStatus ??= screen
  return { microphone, screen: screenPermissionState(screen, firstScreenStatus) }
}

/** macOS applies the screen permission only to an application that starts after it was given. */
export function screenPermissionState(now: MediaAccessStatus, atFirstRead: MediaAccessStatus): ScreenPermission {
  if (now !== 'granted') return 'missing'
  return atFirstRead === 'granted' ? 'granted' : 'needs-restart'
}

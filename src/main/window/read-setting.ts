import { getSetting } from '@main/database/settings'
import { createLogger } from '@node/log'
import type { SettingKey } from '@shared/settings'

const log = createLogger('Main')

/** A setting that cannot be read counts as unset: the window has to open, if only to say what is wrong. */
export function readSettingOrNone(key: SettingKey, what: string): string | null {
  try {
    return getSetting(key)
  } catch (error) {
    log.warn(`could not read ${what}:`, error)
    return null
  }
}

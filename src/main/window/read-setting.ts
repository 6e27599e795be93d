import { getSetting } from '@main/database/settings'
import { createLogger } from '@main/log'

const log = createLogger('Main')

/** A setting that cannot be read counts as unset: the window has to open, if only to say what is wrong. */
export function readSettingOrNone(key: string, what: string): string | null {
  try {
    return getSetting(key)
  } catch (error) {
    log.warn(`could not read ${what}:`, error)
    return null
  }
}

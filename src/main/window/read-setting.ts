import { getSetting } from '@main/database/settings'

/** A setting that cannot be read counts as unset: the window has to open, if only to say what is wrong. */
export function readSettingOrNone(key: string, what: string): string | null {
  try {
    return getSetting(key)
  } catch (error) {
    console.warn(`[Main] could not read ${what}:`, error)
    return null
  }
}

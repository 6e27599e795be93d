import { readFileSync } from 'node:fs'
import type { NotificationPreferences } from '@bridge/namespaces/notifications'
import { preferenceChanges } from '@bridge/schemas/notifications'
import { writeWholeFileSync } from '@main/files/whole-file'
import { createLogger } from '@node/log'
import { errorCode } from '@shared/errors'
import { parseJsonAs } from '@shared/schemas'

const log = createLogger('Notifications')

const DEFAULTS: NotificationPreferences = {
  recordingSaved: true,
  uploadComplete: true,
  updateAvailable: true,
  soundEnabled: false,
}

/** Which notifications the person wants, kept in a file. One that cannot be read counts as the defaults. */
export class NotificationPreferencesFile {
  #current: NotificationPreferences

  constructor(private readonly path: string) {
    this.#current = { ...DEFAULTS, ...readStored(path) }
  }

  getPrefs(): NotificationPreferences {
    return { ...this.#current }
  }

  /** When the file cannot be written, the choice still holds until the application ends. */
  setPrefs(changes: Partial<NotificationPreferences>): NotificationPreferences {
    this.#current = { ...this.#current, ...changes }
    try {
      writeWholeFileSync(this.path, JSON.stringify(this.#current))
    } catch (error) {
      log.error('could not keep the preferences:', error)
    }
    return this.getPrefs()
  }
}

function readStored(path: string): Partial<NotificationPreferences> | null {
  try {
    return parseJsonAs(preferenceChanges, readFileSync(path, 'utf8'))
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') log.warn('could not read the preferences:', error)
    return null
  }
}

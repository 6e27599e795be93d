import { readFileSync } from 'node:fs'
import type { NotificationPreferences } from '@bridge/namespaces/notifications'
import { writeWholeFileSync } from '@main/files/whole-file'
import { createLogger } from '@main/log'
import { errorCode } from '@shared/errors'
import { isRecord, parseJson } from '@shared/json'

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
    this.#current = merge(DEFAULTS, readStored(path))
  }

  getPrefs(): NotificationPreferences {
    return { ...this.#current }
  }

  /** When the file cannot be written, the choice still holds until the application ends. */
  setPrefs(changes: unknown): NotificationPreferences {
    this.#current = merge(this.#current, changes)
    try {
      writeWholeFileSync(this.path, JSON.stringify(this.#current))
    } catch (error) {
      log.error('could not keep the preferences:', error)
    }
    return this.getPrefs()
  }
}

function readStored(path: string): unknown {
  try {
    return parseJson(readFileSync(path, 'utf8'))
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') log.warn('could not read the preferences:', error)
    return undefined
  }
}

function merge(current: NotificationPreferences, changes: unknown): NotificationPreferences {
  const entries = Object.entries(isRecord(changes) ? changes : {})
  const known = entries.filter(([name, value]) => Object.hasOwn(DEFAULTS, name) && typeof value === 'boolean')
  return { ...current, ...Object.fromEntries(known) }
}

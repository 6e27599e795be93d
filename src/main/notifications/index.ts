/*
 * Shows system notifications and keeps the person's choice of which kinds to see.
 * startNotifications loads the choice from a file in the user data folder and registers the
 * handlers for pages; showNotification can also be called directly from the main process. Both
 * share the one preferences object, which answers from memory and writes the file on each change.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type NotificationOptions, type NotificationPreferences, notifications } from '@bridge/namespaces/notifications'
import * as schemas from '@bridge/schemas/notifications'
import { runInBackground } from '@main/background'
import { writeWholeFileSync } from '@main/files/whole-file'
import { serve } from '@main/serve'
import { getShell, getUserDataDir } from '@main/shell'
import { showMainWindowAt } from '@main/window/main-window'
import { createLogger } from '@node/log'
import { errorCode } from '@shared/errors'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'

/**
 * Stays null until startNotifications has run; before that, showNotification shows nothing.
 */
let preferences: NotificationPreferencesFile | null = null

const log = createLogger('Notifications')

/**
 * Also fills in for a kind that the stored file does not mention.
 */
const DEFAULTS: NotificationPreferences = {
  recordingSaved: true,
  uploadComplete: true,
  updateAvailable: true,
  soundEnabled: false,
}

export function startNotifications(): void {
  const file = new NotificationPreferencesFile(join(getUserDataDir(), 'notification-preferences.json'))
  preferences = file
  serve(notifications, {
    getPrefs: () => file.getPrefs(),
    setPrefs: { args: [schemas.preferenceChanges.catch({})], run: (_, changes) => file.setPrefs(changes) },
    show: {
      args: [z.string(), z.string(), schemas.options.optional()],
      // No onClick is passed, so a click on a page's notification opens the main window at its
      // navigate route.
      run: (_, title, body, options) => showNotification(title, body, options),
    },
  })
}

/** Shows one of the system's own notifications, unless the person switched its kind off. A failure is only logged. */
export function showNotification(
  title: string,
  body: string,
  { type, navigate }: NotificationOptions = {},
  onClick = () => showMainWindowAt(navigate),
): void {
  const shell = getShell()
  const wanted = preferences?.getPrefs()
  // Only a kind that is explicitly false is held back. A notification without a type cannot be
  // switched off this way and is shown wherever the system supports it.
  if (!wanted || !shell.supports('notifications') || (type && wanted[type] === false)) return
  runInBackground('[Notifications] showing', () =>
    shell.notifications.show({
      title,
      body,
      iconPath: join(shell.app.getFolder('resources'), 'icon.png'),
      silent: !wanted.soundEnabled,
      onClick,
    }),
  )
}

/** Which notifications the person wants, kept in a file. One that cannot be read counts as the defaults. */
export class NotificationPreferencesFile {
  #current: NotificationPreferences

  constructor(private readonly path: string) {
    // Stored values win over the defaults: a file with only {"uploadComplete": false} leaves the
    // other three as they are in DEFAULTS. A null from readStored adds nothing.
    this.#current = { ...DEFAULTS, ...readStored(path) }
  }

  getPrefs(): NotificationPreferences {
    // A copy, so that a caller who changes the result does not change the preferences.
    return { ...this.#current }
  }

  /** When the file cannot be written, the choice still holds until the application ends. */
  setPrefs(changes: Partial<NotificationPreferences>): NotificationPreferences {
    // Memory changes before the file is written, which is why a failed write does not lose the
    // choice.
    this.#current = { ...this.#current, ...changes }
    try {
      // Writes the full set, not just the changes, since the file is replaced as a whole.
      writeWholeFileSync(this.path, JSON.stringify(this.#current))
    } catch (error) {
      log.error('could not keep the preferences:', error)
    }
    return this.getPrefs()
  }
}

function readStored(path: string): Partial<NotificationPreferences> | null {
  try {
    // Reading and parsing share one try, so a missing file and broken content both end in null.
    return parseJsonAs(schemas.preferenceChanges, readFileSync(path, 'utf8'))
  } catch (error) {
    // A missing file is normal until a first choice is stored, so it is not worth a warning.
    if (errorCode(error) !== 'ENOENT') log.warn('could not read the preferences:', error)
    return null
  }
}

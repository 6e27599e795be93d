import { join } from 'node:path'
import { type NotificationOptions, notifications } from '@bridge/namespaces/notifications'
import * as schemas from '@bridge/schemas/notifications'
import { runInBackground } from '@main/background'
import { serve } from '@main/serve'
import { getShell, getUserDataDir } from '@main/shell'
import { showMainWindowAt } from '@main/window/main-window'
import * as z from 'zod'
import { NotificationPreferencesFile } from './preferences'

let preferences: NotificationPreferencesFile | null = null

export function startNotifications(): void {
  const file = new NotificationPreferencesFile(join(getUserDataDir(), 'notification-preferences.json'))
  preferences = file
  serve(notifications, {
    getPrefs: () => file.getPrefs(),
    setPrefs: { args: [schemas.preferenceChanges.catch({})], run: (_, changes) => file.setPrefs(changes) },
    show: {
      args: [z.string(), z.string(), schemas.options.optional()],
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

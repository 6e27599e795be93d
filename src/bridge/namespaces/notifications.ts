/*
 * Reads and changes the notification preferences, and shows a notification. `setPrefs` takes just
 * the fields that change and returns the whole set, which a caller can put in place of its own
 * copy.
 */
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/notifications'

export type NotificationPreferences = z.infer<typeof schemas.preferences>

export type NotificationOptions = z.infer<typeof schemas.options>

export const notifications = {
  getPrefs: request<() => NotificationPreferences>('notifications:get-prefs'),
  setPrefs: request<(changes: Partial<NotificationPreferences>) => NotificationPreferences>('notifications:set-prefs'),
  show: request<(title: string, body: string, options?: NotificationOptions) => void>('notifications:show'),
}

import { request } from '../operations'

export type NotificationType = 'recordingSaved' | 'uploadComplete' | 'updateAvailable'

export type NotificationPreferences = Record<NotificationType | 'soundEnabled', boolean>

export interface NotificationOptions {
  /** The route that a click opens. */
  navigate?: string
  /** A notification without one is always shown. */
  type?: NotificationType
}

export const notifications = {
  getPrefs: request<() => NotificationPreferences>('notifications:get-prefs'),
  setPrefs: request<(changes: Partial<NotificationPreferences>) => NotificationPreferences>('notifications:set-prefs'),
  show: request<(title: string, body: string, options?: NotificationOptions) => void>('notifications:show'),
}

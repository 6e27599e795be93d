import { request } from '../operations'

export type NotificationType = 'recordingSaved' | 'uploadComplete' | 'updateAvailable'

export type NotificationPreferences = Record<NotificationType | 'soundEnabled', boolean>

export const notifications = {
  getPrefs: request<() => NotificationPreferences>('notifications:get-prefs'),
  setPrefs: request<(changes: Partial<NotificationPreferences>) => NotificationPreferences>('notifications:set-prefs'),
  show: request<(title: string, body: string, options?: { navigate?: string; type?: NotificationType }) => void>(
    'notifications:show',
  ),
}

import { readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import type { AiPreferences, NotificationPreferences } from '@shared/cloud/preferences'

export function getUserPreferences(): Promise<AiPreferences> {
  return readJsonWithLimit(apiPath`/ai/preferences`)
}

export async function updateUserPreferences(changes: AiPreferences): Promise<AiPreferences> {
  return confirmed(await sendJson<AiPreferences>('PATCH', apiPath`/ai/preferences`, changes), changes)
}

/** Shared by whoever shows the account's choices for summaries. */
export const NOTIFICATION_PREFERENCES_KEY = ['notification-preferences']

export function getNotificationPreferences(): Promise<NotificationPreferences> {
  return readJsonWithLimit(apiPath`/notifications/preferences`)
}

export async function updateNotificationPreferences(
  changes: Partial<NotificationPreferences>,
): Promise<NotificationPreferences> {
  const endpoint = apiPath`/notifications/preferences`
  return confirmed(await sendJson<NotificationPreferences>('PUT', endpoint, changes), changes)
}

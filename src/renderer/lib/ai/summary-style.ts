import { logFailure } from '@renderer/lib/desktop'
import { getNotificationPreferences, NOTIFICATION_PREFERENCES_KEY } from '@renderer/lib/preferences/requests'
import { queryClient } from '@renderer/lib/query-client'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { getDesktopSetting, readDesktopSettings, setDesktopSetting } from '@renderer/lib/settings'
import { type SummaryStyle, summaryStyleOf } from '@shared/summary/styles'

/** For after each sign-in: the copy here may be the last user's, or older than a choice on another computer. */
export async function refreshLocalCopy(userId: string): Promise<void> {
  const preferences = await queryClient
    .fetchQuery({ queryKey: NOTIFICATION_PREFERENCES_KEY, queryFn: getNotificationPreferences })
    .catch(logFailure("[summary-style] the account's choice not read:"))
  if (preferences && getCurrentUserId() === userId) await writeLocalCopy(summaryStyleOf(preferences.summary_style))
}

/** Keeps the account's summary style on this computer, for summaries that are written offline. Never rejects. */
export async function writeLocalCopy(style: SummaryStyle): Promise<void> {
  await readDesktopSettings()
    .then((stored) => (stored.summary_style === style ? undefined : setDesktopSetting('summary_style', style)))
    .catch(logFailure("[summary-style] this computer's copy not written:"))
}

export function localSummaryStyle(): SummaryStyle {
  return summaryStyleOf(getDesktopSetting('summary_style'))
}

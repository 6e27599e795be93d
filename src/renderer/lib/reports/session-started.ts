/*
 * Looks up the install channel once for all callers, and starts at most one session report for
 * each user while this module stays loaded.
 */
import { desktop, launchValues } from '@renderer/lib/desktop'
import { postEvent } from './events'

const CHANNEL_PATTERN = /^[a-z][a-z0-9_]{0,23}$/

const reportedUserIds = new Set<string>()
let installChannel: Promise<string | null> | null = null

/** How this copy of the application was installed. */
export function getInstallChannel(): Promise<string | null> {
  installChannel ??= desktop.system
    .getVersion()
    .then((facts) => facts.installChannel.match(CHANNEL_PATTERN)?.[0] ?? null)
    .catch(() => null)
  return installChannel
}

export async function reportDesktopSessionStarted(userId: string): Promise<void> {
  if (reportedUserIds.has(userId)) return
  // Added before the first await, so that a second call in the meantime returns early.
  reportedUserIds.add(userId)
  const channel = (await getInstallChannel()) ?? 'unknown'
  await postEvent('desktop_session_started', { channel, os: launchValues.platform })
}

/*
 * Posts the install channel for an account less than a day old, then stores a flag that stops
 * later calls. A failed request leaves the flag unset.
 */
import { fetchWithAuth } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import type { UserProfile } from '@shared/cloud/account'
import { DAY } from '@shared/time/durations'
import { getInstallChannel } from './session-started'

const NEW_ACCOUNT_AGE_MS = DAY

/** Tells the service once how the application of a new account was installed. Never rejects. */
export async function reportSignUpAttribution(profile: UserProfile): Promise<void> {
  const sentKey = namespacedCacheKey('signup-attribution', 'sent')
  // A date that cannot be parsed gives NaN, which fails the comparison, so such an account counts
  // as not new.
  const isNewAccount = Date.now() - Date.parse(profile.created_at) < NEW_ACCOUNT_AGE_MS
  if (!isNewAccount || localStore.read(sentKey)) return
  try {
    await reportAttribution((await getInstallChannel()) ?? 'unknown')
    // Stored after the request has resolved: set any earlier, a failure would count as sent.
    localStore.write(sentKey, '1')
  } catch {
    // The next start tries again.
  }
}

async function reportAttribution(channel: string): Promise<void> {
  await fetchWithAuth(apiPath`/profiles/me/attribution`, { method: 'POST', body: JSON.stringify({ channel }) })
}

import { MINUTE } from '@shared/time/durations'
import { forceSignOut } from './force-sign-out'
import { confirmOnline, enterOfflineGrace } from './offline-grace'
import { refreshSession } from './refresh'
import { millisecondsLeft, readStoredSession, type StoredSession } from './stored-session'

/** A token with less life than this could run out on its way to the service. */
const EXPIRY_MARGIN_MS = MINUTE

export async function getAccessToken(): Promise<string | null> {
  return (await getUsableSession())?.access_token ?? null
}

/** The session with a token that has not run out, renewed if need be. Null does not mean that nobody is signed in. */
export async function getUsableSession(): Promise<StoredSession | null> {
  const stored = await readStoredSession()
  const session = stored && millisecondsLeft(stored) < EXPIRY_MARGIN_MS ? await renew(stored) : stored
  if (session) confirmOnline()
  return session
}

async function renew(stale: StoredSession): Promise<StoredSession | null> {
  const outcome = await refreshSession(stale)
  if (outcome.kind === 'renewed') return outcome.session

  if (outcome.kind === 'failed') {
    console.warn('[Supabase] getSession error (transient, preserving session):', outcome.message)
    return millisecondsLeft(stale) > 0 ? stale : null
  }

  const grace = await enterOfflineGrace()
  if (grace) {
    console.warn(
      `[Supabase] Refresh rejected while offline -- entering extended offline mode (${grace.daysRemaining} days left)`,
    )
  } else {
    console.warn(`[Supabase] Refresh token rejected by server (status ${outcome.status}): ${outcome.message}`)
    void forceSignOut(stale)
  }
  return null
}

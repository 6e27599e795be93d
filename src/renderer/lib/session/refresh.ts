import { type RefreshOutcome, requestRefresh } from './auth-service'
import { readStoredSession, type StoredSession, saveSession, withSessionLock } from './stored-session'

const running = new Map<string, Promise<RefreshOutcome>>()

/**
 * Replaces a session whose access token ran out or was turned down. A refresh token works once, so the windows take
 * turns, and one that comes second gets what the first stored. A refusal leaves the session where it is.
 */
export function refreshSession(stale: StoredSession): Promise<RefreshOutcome> {
  const token = stale.refresh_token
  const refresh = running.get(token) ?? withSessionLock(() => renew(stale)).finally(() => running.delete(token))
  running.set(token, refresh)
  return refresh
}

async function renew(stale: StoredSession): Promise<RefreshOutcome> {
  const stored = await readStoredSession()
  if (stored?.user.id !== stale.user.id) return { kind: 'failed', message: 'the user signed out meanwhile' }
  if (stored.refresh_token !== stale.refresh_token) return { kind: 'renewed', session: stored }

  const outcome = await requestRefresh(stored.refresh_token)
  if (outcome.kind === 'renewed') await saveSession(outcome.session)
  return outcome
}

/*
 * Checks the stored session every minute and on each return of the network, and renews a token
 * that is about to run out.
 */
import type { Unsubscribe } from '@shared/events'
import { MINUTE } from '@shared/time/durations'
import { refreshSession } from './refresh'
import { millisecondsLeft, readStoredSession } from './stored-session'

const KEEPALIVE_INTERVAL_MS = MINUTE
/**
 * Well above the one-minute margin in `access-token`, so several ticks can try before a reader has
 * to wait for a renewal.
 */
const REFRESH_WHEN_LEFT_MS = 5 * MINUTE

let stopRunning: Unsubscribe | null = null

export async function refreshIfExpiringSoon(
  now = Date.now(),
): Promise<'no-session' | 'fresh' | 'refreshed' | 'failed'> {
  const session = await readStoredSession()
  if (!session) return 'no-session'
  if (millisecondsLeft(session, now) > REFRESH_WHEN_LEFT_MS) return 'fresh'
  // A refusal also counts as `failed`; the session stays stored, and `getUsableSession` deals with
  // it.
  return (await refreshSession(session)).kind === 'renewed' ? 'refreshed' : 'failed'
}

/** Keeps the token fresh while the page asks for nothing, since the main process uses it too. Never signs out. */
export function startTokenKeepAlive(): Unsubscribe {
  if (stopRunning) return stopRunning
  const tick = () => void refreshIfExpiringSoon()
  const timer = setInterval(tick, KEEPALIVE_INTERVAL_MS)
  window.addEventListener('online', tick)
  stopRunning = () => {
    clearInterval(timer)
    window.removeEventListener('online', tick)
    stopRunning = null
  }
  return stopRunning
}

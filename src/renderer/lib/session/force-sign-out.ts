import { queryClient } from '@renderer/lib/query-client'
import { captureBlockingSignOut } from '@renderer/lib/recording/blocking-activity'
import { SECOND } from '@shared/time/durations'
import { create } from 'zustand'
import { performSignOutCleanup } from './cleanup'
import { readStoredSession, removeSession, type StoredSession, withSessionLock } from './stored-session'

const RECHECK_MS = SECOND

interface Refusal {
  session: StoredSession
  cleansUp: boolean
}

/** True while a refused session is kept only because a recording or a save still needs its user. */
export const useSignOutPostponed = create<boolean>(() => false)

let refusal: Refusal | null = null
let running: Promise<void> | null = null

/**
 * Ends a session that the service has refused, on this computer only. It waits for a running recording and its save,
 * which the main process would turn down without a user, and gives up when the session was renewed meanwhile.
 * Without `cleansUp` the user's cached data stays until somebody else signs in. Never rejects.
 */
export function forceSignOut(session: StoredSession, { cleansUp = false } = {}): Promise<void> {
  refusal = { session, cleansUp: cleansUp || (refusal?.cleansUp ?? false) }
  running ??= endWhenIdle()
    .catch((error) => console.error('[Supabase] Force sign-out failed:', error))
    .finally(() => {
      refusal = null
      running = null
      useSignOutPostponed.setState(false)
    })
  return running
}

async function endWhenIdle(): Promise<void> {
  while ((await captureBlockingSignOut()) && (await getCurrentRefusal())) {
    useSignOutPostponed.setState(true)
    await new Promise((resolve) => setTimeout(resolve, RECHECK_MS))
  }
  await withSessionLock(async () => {
    const current = await getCurrentRefusal()
    if (!current) return
    console.warn('[Supabase] Force sign-out: clearing stale session')
    if (current.cleansUp) await performSignOutCleanup(queryClient, current.session.user.id)
    await removeSession('refused')
  })
}

async function getCurrentRefusal(): Promise<Refusal | null> {
  const stored = await readStoredSession()
  return stored?.refresh_token === refusal?.session.refresh_token ? refusal : null
}

/** The one session that all windows share. Whoever changes it holds the session lock; readers need none. */

import { withLock } from '@renderer/lib/locks'
import { Emitter, type Unsubscribe } from '@shared/events'
import { isNonEmptyText, isRecord } from '@shared/json'
import type { Session, User } from '@supabase/auth-js'
import { deleteValue, readValue, writeValue } from './session-database'

export type StoredSession = Pick<Session, 'access_token' | 'refresh_token'> & {
  /** Seconds since the epoch, by this computer's clock. */
  expires_at: number
  user: User
}

/** `refused`: the service no longer accepts the session; the person did not ask to sign out. */
type SessionChange = 'saved' | 'signed-out' | 'refused'

const changes = new Emitter<{ change: [SessionChange] }>()
const otherWindows = new BroadcastChannel('quorvel-session')
otherWindows.onmessage = (event: MessageEvent<SessionChange>) => changes.emit('change', event.data)

export function onSessionChanged(listener: (change: SessionChange) => void): Unsubscribe {
  return changes.on('change', listener)
}

export function withSessionLock<Result>(work: () => Promise<Result>): Promise<Result> {
  return withLock('session', work)
}

export async function readStoredSession(): Promise<StoredSession | null> {
  const stored = await readValue('session')
  return hasTokens(stored) && typeof stored.expires_at === 'number' ? (stored as StoredSession) : null
}

export async function saveSession(session: StoredSession): Promise<void> {
  await writeValue('session', session)
  announce('saved')
}

export async function removeSession(change: Exclude<SessionChange, 'saved'>): Promise<void> {
  await deleteValue('session')
  announce(change)
}

/** Counts the token's life from now: the service's own `expires_at` misleads on a computer whose clock is wrong. */
export function sessionFromReply(reply: unknown): StoredSession | null {
  if (!hasTokens(reply) || typeof reply.expires_in !== 'number') return null
  const { access_token, refresh_token, user, expires_in } = reply
  return { access_token, refresh_token, user, expires_at: Math.floor(Date.now() / 1000 + expires_in) }
}

export function millisecondsLeft(session: StoredSession, now = Date.now()): number {
  return session.expires_at * 1000 - now
}

function hasTokens(value: unknown): value is Omit<StoredSession, 'expires_at'> & Record<string, unknown> {
  return (
    isRecord(value) &&
    isNonEmptyText(value.access_token) &&
    isNonEmptyText(value.refresh_token) &&
    isRecord(value.user) &&
    isNonEmptyText(value.user.id)
  )
}

function announce(change: SessionChange): void {
  otherWindows.postMessage(change)
  changes.emit('change', change)
}

import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'

/** One signed-in device. */
export interface AuthSession {
  id: string
  user_id: string
  /** An access token counts only while it carries this number. */
  access_generation: number
}

export function insertAuthSession(store: Store, userId: string, refreshTokenHash: string): AuthSession {
  return store.one<AuthSession>(
    'INSERT INTO auth_sessions (id, user_id, refresh_token_hash, created_at) VALUES (?, ?, ?, now()) RETURNING *',
    randomUUID(),
    userId,
    refreshTokenHash,
  )
}

export function getAuthSession(store: Store, id: string): AuthSession | undefined {
  return store.get<AuthSession>('SELECT * FROM auth_sessions WHERE id = ?', id)
}

/**
 * Moves the session that holds a token on to its successor. A session that already holds the successor is returned
 * too: its device may have died before it could store the reply. Once the successor is used, the token is dead.
 */
export function rotateRefreshToken(store: Store, tokenHash: string, successorHash: string): AuthSession | undefined {
  return store.get<AuthSession>(
    `UPDATE auth_sessions SET refresh_token_hash = :successorHash
     WHERE refresh_token_hash IN (:tokenHash, :successorHash)
     RETURNING *`,
    { tokenHash, successorHash },
  )
}

export function expireAccessTokens(store: Store, userId: string): void {
  store.run('UPDATE auth_sessions SET access_generation = access_generation + 1 WHERE user_id = ?', userId)
}

export function endAuthSession(store: Store, id: string): void {
  store.run('DELETE FROM auth_sessions WHERE id = ?', id)
}

export function endAuthSessionsOf(store: Store, userId: string, { except }: { except?: string } = {}): void {
  store.run('DELETE FROM auth_sessions WHERE user_id = ? AND id IS NOT ?', userId, except ?? null)
}

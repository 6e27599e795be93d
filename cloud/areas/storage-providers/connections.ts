/*
 * Records which storages a person has connected. Connecting starts as a request that lives for 15
 * minutes and is found by its token, of which the table holds just the hash. Answering deletes the
 * request and, after a yes, writes a lasting connection in the same transaction.
 */
import { hashToken, randomToken } from '@cloud/http/tokens'
import type { Store } from '@cloud/store/store'
import { STORAGE_PROVIDERS, type StorageProviderId } from '@shared/cloud/storage-providers'
import { MINUTE } from '@shared/time/durations'

const REQUEST_LIFETIME_MS = 15 * MINUTE

export interface ConnectRequest {
  userId: string
  provider: StorageProviderId
}

export function listConnected(store: Store, userId: string): StorageProviderId[] {
  const rows = store.all<{ provider: string }>('SELECT provider FROM storage_connections WHERE user_id = ?', userId)
  // Filtering the known providers, rather than returning the rows, gives a fixed order and drops
  // ids that are no longer in the list.
  return STORAGE_PROVIDERS.map(({ id }) => id).filter((id) => rows.some(({ provider }) => provider === id))
}

/** Returns the token of the page that asks the person. */
export function startConnecting(store: Store, { userId, provider }: ConnectRequest): string {
  const token = randomToken()
  // Clears the expired requests of everybody, so abandoned ones do not pile up. Correctness does
  // not hang on it, as the lookup checks the expiry itself.
  store.run('DELETE FROM storage_requests WHERE expires_at < now()')
  store.run(
    'INSERT INTO storage_requests (token_hash, user_id, provider, expires_at) VALUES (?, ?, ?, ?)',
    hashToken(token),
    userId,
    provider,
    store.timeIn(REQUEST_LIFETIME_MS),
  )
  return token
}

export function findConnectRequest(store: Store, token: string): ConnectRequest | undefined {
  return store.get(
    'SELECT user_id AS userId, provider FROM storage_requests WHERE token_hash = ? AND expires_at >= now()',
    hashToken(token),
  )
}

/** Ends the request, whatever the person has decided. */
export function answerConnectRequest(store: Store, token: string, isAllowed: boolean): void {
  // Reading, deleting and connecting belong together: a failure midway brings the request back,
  // and a token cannot be answered twice.
  store.transaction(() => {
    const request = findConnectRequest(store, token)
    store.run('DELETE FROM storage_requests WHERE token_hash = ?', hashToken(token))
    if (!request || !isAllowed) return
    const sql = 'INSERT OR REPLACE INTO storage_connections (user_id, provider, connected_at) VALUES (?, ?, now())'
    store.run(sql, request.userId, request.provider)
  })
}

export function disconnect(store: Store, userId: string, provider: StorageProviderId): void {
  store.run('DELETE FROM storage_connections WHERE user_id = ? AND provider = ?', userId, provider)
}

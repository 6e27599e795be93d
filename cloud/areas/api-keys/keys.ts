import { randomUUID } from 'node:crypto'
import { getUser, type User } from '@cloud/areas/account/users'
import { hashToken, randomToken } from '@cloud/http/tokens'
import type { Store } from '@cloud/store/store'
import type { ApiKey, NewApiKeyReply } from '@shared/cloud/api-keys'

/** Tells a key from an access token, and lets a scanner for leaked secrets find it. */
const PREFIX = 'qvk_'
const COLUMNS = 'id, name, created_at AS createdAt, last_used_at AS lastUsedAt'

export function listApiKeys(store: Store, userId: string): ApiKey[] {
  return store.all(`SELECT ${COLUMNS} FROM api_keys WHERE user_id = ? ORDER BY created_at DESC, id`, userId)
}

export function createApiKey(store: Store, userId: string, name: string): NewApiKeyReply {
  const plainKey = PREFIX + randomToken()
  const key = store.one<ApiKey>(
    `INSERT INTO api_keys (id, user_id, name, key_hash, created_at) VALUES (?, ?, ?, ?, now()) RETURNING ${COLUMNS}`,
    randomUUID(),
    userId,
    name,
    hashToken(plainKey),
  )
  return { key, plainKey }
}

/** Returns whether there was one. */
export function revokeApiKey(store: Store, userId: string, id: string): boolean {
  return store.run('DELETE FROM api_keys WHERE user_id = ? AND id = ?', userId, id) > 0
}

/** Whose key that is. Nothing for an access token, and for a key that was revoked. */
export function findKeyOwner(store: Store, authorization = ''): User | undefined {
  const key = authorization.replace(/^Bearer /i, '')
  if (!key.startsWith(PREFIX)) return undefined
  const sql = 'UPDATE api_keys SET last_used_at = now() WHERE key_hash = ? RETURNING user_id AS userId'
  const found = store.get<{ userId: string }>(sql, hashToken(key))
  return found && getUser(store, found.userId)
}

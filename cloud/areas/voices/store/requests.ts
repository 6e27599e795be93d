import { randomUUID } from 'node:crypto'
import { hashToken, randomToken } from '@cloud/http/tokens'
import type { Store } from '@cloud/store/store'
import type { VoiceAskReason } from '@shared/cloud/voices'
import { DAY } from '@shared/time/durations'

const LINK_LIFETIME_MS = 14 * DAY
/** So long nobody gets another e-mail from the same user. */
export const EMAIL_PAUSE_MS = 30 * DAY

export interface VoiceRequest {
  id: string
  userId: string
  personKey: string
  name: string
  /** Where an e-mail went. */
  email: string | null
  reason: VoiceAskReason
  locale: string | null
  state: 'open' | 'approved' | 'refused' | 'cancelled'
  createdAt: string
  expiresAt: string
}

type NewRequest = Pick<VoiceRequest, 'personKey' | 'name' | 'email' | 'reason' | 'locale'>

const COLUMNS = `id, user_id AS userId, person_key AS personKey, name, email, reason, locale, state,
                 created_at AS createdAt, expires_at AS expiresAt`

/** Newest first. */
export function listRequests(store: Store, userId: string): VoiceRequest[] {
  return store.all(
    `SELECT ${COLUMNS} FROM voice_requests WHERE user_id = ? ORDER BY created_at DESC, rowid DESC`,
    userId,
  )
}

/** Replaces an earlier request to the same person, whose link no longer works. */
export function insertRequest(store: Store, userId: string, request: NewRequest) {
  const [id, token] = [randomUUID(), randomToken()]
  const expiresAt = store.timeIn(LINK_LIFETIME_MS)
  store.transaction(() => {
    store.run(
      `UPDATE voice_requests SET state = 'cancelled' WHERE user_id = ? AND person_key = ? AND state = 'open'`,
      userId,
      request.personKey,
    )
    store.run(
      `INSERT INTO voice_requests (id, user_id, person_key, name, email, reason, locale, token_hash, created_at, expires_at)
       VALUES (:id, :userId, :personKey, :name, :email, :reason, :locale, :tokenHash, now(), :expiresAt)`,
      { ...request, id, userId, tokenHash: hashToken(token), expiresAt },
    )
  })
  return { id, token, expiresAt }
}

/** Returns whether there was an open one. */
export function cancelRequest(store: Store, userId: string, id: string): boolean {
  const sql = `UPDATE voice_requests SET state = 'cancelled' WHERE user_id = ? AND id = ? AND state = 'open'`
  return store.run(sql, userId, id) > 0
}

/** Whatever has become of it. */
export function findRequestByToken(store: Store, token: string): VoiceRequest | undefined {
  return store.get(`SELECT ${COLUMNS} FROM voice_requests WHERE token_hash = ?`, hashToken(token))
}

export function closeRequest(store: Store, id: string, state: 'approved' | 'refused'): void {
  store.run('UPDATE voice_requests SET state = ? WHERE id = ?', state, id)
}

/** Somebody who had agreed has taken the voice back. */
export function markWithdrawn(store: Store, userId: string, personKey: string): void {
  const sql = `UPDATE voice_requests SET state = 'refused' WHERE user_id = ? AND person_key = ? AND state = 'approved'`
  store.run(sql, userId, personKey)
}

export function isOpen(store: Store, { state, expiresAt }: VoiceRequest): boolean {
  return state === 'open' && Date.parse(expiresAt) > store.now()
}

export function refuseContact(store: Store, email: string): void {
  store.run('INSERT OR IGNORE INTO voice_do_not_contact (email) VALUES (?)', email)
}

export function refusesContact(store: Store, email: string): boolean {
  return store.get('SELECT 1 FROM voice_do_not_contact WHERE email = ?', email) !== undefined
}

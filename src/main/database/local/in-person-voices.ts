/** Voices met in person that are kept only on this computer. Whoever reads the vectors opens their seal: `@main/voice`. */
import type { UserId } from '@shared/ids'
import { DAY } from '@shared/time/durations'
import { insertRow } from '../rows'
import { type Db, execute, selectAll } from '../statements'

/** A voice that has not been heard for so long is forgotten. */
const KEPT_MS = 365 * DAY

export interface InPersonVoiceRow {
  id: string
  user_id: UserId
  name: string
  person_key: string | null
  model: string
  /** Sealed, or the encoded vector. */
  embedding: Buffer
  sealed: 0 | 1
  /** Milliseconds since the epoch. */
  consented_at: number
  last_seen_at: number | null
  card_version: string
  consent_version: string
  consent_by: string
  language: string | null
  /** The spoken yes as a WAV file, sealed like `embedding`. */
  consent_clip: Buffer | null
}

/** Those that have expired are deleted first. */
export function listInPersonVoices(db: Db, userId: UserId): InPersonVoiceRow[] {
  const expired = Date.now() - KEPT_MS
  execute(db, 'DELETE FROM local_in_person_voices WHERE max(coalesce(last_seen_at, 0), consented_at) < ?', expired)
  return selectAll(db, 'SELECT * FROM local_in_person_voices WHERE user_id = ? ORDER BY consented_at, id', userId)
}

export function insertInPersonVoice(db: Db, row: InPersonVoiceRow): void {
  insertRow(db, 'local_in_person_voices', { ...row })
}

/** Returns whether there was one. */
export function deleteInPersonVoice(db: Db, userId: UserId, id: string): boolean {
  return execute(db, 'DELETE FROM local_in_person_voices WHERE user_id = ? AND id = ?', userId, id) > 0
}

export function markInPersonVoicesSeen(db: Db, userId: UserId, ids: string[]): void {
  execute(
    db,
    'UPDATE local_in_person_voices SET last_seen_at = ? WHERE user_id = ? AND id IN (SELECT value FROM json_each(?))',
    Date.now(),
    userId,
    JSON.stringify(ids),
  )
}

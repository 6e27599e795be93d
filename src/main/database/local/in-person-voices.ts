/** Voices met in person that are kept only on this computer. Whoever reads the vectors opens their seal: `@main/voice`. */
import type { PersonRef } from '@shared/cloud/people'
import type { UserId } from '@shared/ids'
import { foldWords } from '@shared/text/fold'
import { DAY } from '@shared/time/durations'
import { eraseDeletedRows } from '../erase'
import { insertRow } from '../rows'
import { type Db, execute, selectAll, selectValues } from '../statements'
import { deleteMatchesOfDeletedVoices } from './voice-matches'

/** A voice that has not been heard for so long is forgotten. */
const KEPT_MS = 365 * DAY

export interface InPersonVoiceRow {
  id: string
  user_id: UserId
  name: string
  person_key: string | null
  /** A JSON array of strings: the owner's keys before merges, the first one first. */
  former_keys?: string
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

/** Whom People lists under this name. Null for a name without a letter or a digit. */
export function personKeyOf({ name }: { name: string }): string | null {
  return foldWords(name) || null
}

/** Voices that have expired are deleted first. */
export function listInPersonVoices(db: Db, userId: UserId): InPersonVoiceRow[] {
  const isExpired = 'max(coalesce(last_seen_at, 0), consented_at) < ?'
  const forget = `DELETE FROM local_in_person_voices WHERE ${isExpired} RETURNING user_id`
  const owners = selectValues<UserId>(db, forget, Date.now() - KEPT_MS)
  for (const owner of new Set(owners)) deleteMatchesOfDeletedVoices(db, owner)
  if (owners.length > 0) eraseDeletedRows(db)
  const sql = 'SELECT * FROM local_in_person_voices WHERE user_id = ? ORDER BY consented_at, rowid'
  // Earlier versions stored no owner for somebody met in a conversation.
  return selectAll<InPersonVoiceRow>(db, sql, userId).map((voice) => ({
    ...voice,
    person_key: voice.person_key ?? personKeyOf(voice),
  }))
}

export function insertInPersonVoice(db: Db, row: InPersonVoiceRow): void {
  insertRow(db, 'local_in_person_voices', { ...row })
}

/** Returns whether there was one. */
export function deleteInPersonVoice(db: Db, userId: UserId, id: string): boolean {
  const isDeleted = execute(db, 'DELETE FROM local_in_person_voices WHERE user_id = ? AND id = ?', userId, id) > 0
  if (isDeleted) deleteMatchesOfDeletedVoices(db, userId)
  return isDeleted
}

/** Gives voices another owner, or their owner another name. One that comes back to an earlier owner forgets the later ones. */
export function assignInPersonVoices(db: Db, userId: UserId, ids: string[], { key, name }: PersonRef): void {
  const sql = 'UPDATE local_in_person_voices SET person_key = ?, name = ?, former_keys = ? WHERE id = ?'
  for (const voice of listInPersonVoices(db, userId).filter(({ id }) => ids.includes(id))) {
    const keys = [...readFormerKeys(voice), ...(voice.person_key === null ? [] : [voice.person_key])]
    const former = keys.includes(key) ? keys.slice(0, keys.indexOf(key)) : keys
    execute(db, sql, key, name, JSON.stringify(former), voice.id)
  }
}

export function readFormerKeys({ former_keys = '[]' }: InPersonVoiceRow): string[] {
  return JSON.parse(former_keys)
}

/** A clock that is behind ends none sooner. */
export function markInPersonVoicesSeen(db: Db, userId: UserId, ids: string[]): void {
  execute(
    db,
    `UPDATE local_in_person_voices SET last_seen_at = max(coalesce(last_seen_at, consented_at), ?)
     WHERE user_id = ? AND id IN (SELECT value FROM json_each(?))`,
    Date.now(),
    userId,
    JSON.stringify(ids),
  )
}

import { randomUUID } from 'node:crypto'
import { notFound, Refusal } from '@cloud/http/refusal'
import { hashToken, randomToken } from '@cloud/http/tokens'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'

/** One live recording, from its start until it is saved or discarded. */
export interface StreamingSession {
  id: string
  userId: string
  /** Null: it is detected. */
  language: string | null
  projectIds: string[]
  translation: { on: boolean; target: string }
  isDiscarded: boolean
}

interface NewStreamingSession extends Pick<StreamingSession, 'language' | 'projectIds'> {
  authSessionId: string
  calendarEventId: string | null
  calendarSeriesId: string | null
  translationTarget: string
}

interface Row {
  id: string
  user_id: string
  language: string | null
  project_ids_json: string
  translation_target: string
  translation_on: number
  discarded_at: string | null
}

/** `relayKey` opens the session's sockets. Only its hash is stored. */
export function insertStreamingSession(store: Store, userId: string, { projectIds, ...session }: NewStreamingSession) {
  const [id, relayKey] = [randomUUID(), randomToken()]
  store.run(
    `INSERT INTO streaming_sessions (id, user_id, auth_session_id, relay_key_hash, language, project_ids_json,
       calendar_event_id, calendar_series_id, translation_target, created_at)
     VALUES (:id, :userId, :authSessionId, :keyHash, :language, :projectIds,
       :calendarEventId, :calendarSeriesId, :translationTarget, now())`,
    { ...session, id, userId, keyHash: hashToken(relayKey), projectIds: JSON.stringify(projectIds) },
  )
  return { id, relayKey }
}

/** For a meeting that is saved without ever having streamed. The same meeting always gets the same session. */
export function ensureSessionOfMeeting(store: Store, userId: string, meetingSessionId: string): string {
  const id = hashToken(`${userId} ${meetingSessionId}`)
  store.run(
    `INSERT OR IGNORE INTO streaming_sessions (id, user_id, relay_key_hash, project_ids_json, translation_target, created_at)
     VALUES (?, ?, ?, '[]', 'en', now())`,
    id,
    userId,
    hashToken(randomToken()),
  )
  return id
}

/** Refuses with 404, and with 410 for a discarded session. */
export function requireStreamingSession(store: Store, userId: string, id: string): StreamingSession {
  const row = store.get<Row>('SELECT * FROM streaming_sessions WHERE id = ? AND user_id = ?', id, userId)
  if (!row) throw notFound('Streaming session')
  if (row.discarded_at) throw new Refusal(410, 'SESSION_DISCARDED', 'This recording was discarded')
  return toSession(row)
}

/** Nothing once the device that created the session has signed out. */
export function getStreamingSessionByKey(store: Store, relayKey: string): StreamingSession | undefined {
  const row = store.get<Row>(
    'SELECT * FROM streaming_sessions WHERE relay_key_hash = ? AND auth_session_id IS NOT NULL',
    hashToken(relayKey),
  )
  return row && toSession(row)
}

export function setTranslation(
  store: Store,
  userId: string,
  id: string,
  { on, target }: StreamingSession['translation'],
): void {
  store.run(
    'UPDATE streaming_sessions SET translation_on = ?, translation_target = ? WHERE id = ? AND user_id = ?',
    Number(on),
    target,
    id,
    userId,
  )
}

/** Where the recording will be filed. */
export function setCollections(store: Store, userId: string, id: string, projectIds: readonly string[]): void {
  const sql = 'UPDATE streaming_sessions SET project_ids_json = ? WHERE id = ? AND user_id = ?'
  store.run(sql, JSON.stringify(projectIds), id, userId)
}

/** Returns false when the user has no such session. It may be repeated. */
export function discardStreamingSession(store: Store, userId: string, id: string): boolean {
  const sql = 'UPDATE streaming_sessions SET discarded_at = coalesce(discarded_at, now()) WHERE id = ? AND user_id = ?'
  return store.run(sql, id, userId) > 0
}

function toSession(row: Row): StreamingSession {
  return {
    id: row.id,
    userId: row.user_id,
    language: row.language,
    projectIds: parseTexts(row.project_ids_json),
    translation: { on: row.translation_on === 1, target: row.translation_target },
    isDiscarded: row.discarded_at !== null,
  }
}

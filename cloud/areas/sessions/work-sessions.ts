import { randomUUID } from 'node:crypto'
import { COLLECTION_LABELS_SQL } from '@cloud/areas/collections/collections'
import { fileByRules } from '@cloud/areas/collections/filing'
import type { Store } from '@cloud/store/store'
import { SOUND_KEY_PREFIX } from '@shared/cloud/local-recordings'
import type { MediaStatus, SessionsStats, WorkSession } from '@shared/cloud/sessions'
import { FILE_KEY_PREFIX } from '@shared/cloud/uploads'
import { DAY, type Seconds } from '@shared/time/durations'
import { endOfTrashTime } from './trash'

export interface NewSession {
  name: string
  sourceType: string
  durationSec: number | null
  mediaKind?: 'audio' | 'video'
  mediaStatus: MediaStatus
  streamingSessionId: string | null
  calendarSeriesId?: string | null
  createdAt: string
}

type SessionRow = Omit<WorkSession, 'status' | 'has_transcript' | 'settings'> & {
  streaming_session_id: string | null
  trashed_ms: number | null
}

const hasRested = (media: string) =>
  `coalesce(${media}.status_at, session.created_at) < strftime('%Y-%m-%dT%H:%M:%fZ', now(), '-1 day')`

/** For a day nothing has come of it: its computer was lost, or the rest of its upload was cancelled there. */
const waitsInVain = (media: string) => `(
  ${media}.status = 'queued'
  AND ${hasRested(media)}
  AND NOT EXISTS (SELECT 1 FROM transcription_jobs WHERE media_id = ${media}.id)
)`

const SELECT_SESSIONS = `
  SELECT session.id, name, source_type, duration_sec, iif(is_partial, NULL, streaming_session_id) AS streaming_session_id,
         created_at, updated_at, deleted_at, trashed_ms, audio.id AS audio_media_id, video.id AS video_media_id,
         iif(transcripts.id IS NULL AND (${waitsInVain('audio')} OR (audio.id IS NULL AND ${waitsInVain('video')})),
             'failed', coalesce(audio.status, video.status)) AS media_status,
         transcripts.id AS transcript_id, ${COLLECTION_LABELS_SQL} ->> '$[0].id' AS project_id
  FROM work_sessions AS session
  LEFT JOIN media AS audio ON audio.session_id = session.id AND audio.kind = 'audio'
  LEFT JOIN media AS video ON video.session_id = session.id AND video.kind = 'video'
  LEFT JOIN transcripts ON transcripts.session_id = session.id`

/**
 * Sound from a person's computer comes before the words that it belongs to, in a session of its own. Until they are here it
 * is no recording: the computer shows that one, and says how far it is. After a day the sound is listed as a recording that
 * could not be transcribed, which the person can have the cloud do.
 *
 * A picked file or a link is none either once its upload has failed, or has rested for a day: only its sender can go on.
 */
const IS_RECORDING = `NOT EXISTS (
  SELECT 1 FROM media
  WHERE session_id = session.id AND idempotency_key GLOB '${SOUND_KEY_PREFIX}*'
    AND NOT EXISTS (SELECT 1 FROM transcripts WHERE session_id = session.id)
    AND NOT ${waitsInVain('media')}
) AND NOT EXISTS (
  SELECT 1 FROM media
  WHERE session_id = session.id AND idempotency_key GLOB '${FILE_KEY_PREFIX}*'
    AND (media.status = 'failed' OR (media.status = 'uploading' AND ${hasRested('media')}))
)`

/** Makes a session with its first media, which is its audio unless `mediaKind` says otherwise. */
export function insertSession(store: Store, userId: string, session: NewSession) {
  const ids = { sessionId: randomUUID() as string, mediaId: randomUUID() as string }
  const values = { mediaKind: 'audio', calendarSeriesId: null, ...session, ...ids, userId }
  store.transaction(() => {
    store.run(
      `INSERT INTO work_sessions (id, user_id, name, source_type, duration_sec, streaming_session_id, calendar_series_id,
         created_at, updated_at)
       VALUES (:sessionId, :userId, :name, :sourceType, :durationSec, :streamingSessionId, :calendarSeriesId,
         :createdAt, :createdAt)`,
      values,
    )
    store.run(
      `INSERT INTO media (id, session_id, kind, status) VALUES (:mediaId, :sessionId, :mediaKind, :mediaStatus)`,
      values,
    )
    fileByRules(store, userId, ids.sessionId)
  })
  return ids
}

export function listSessions(store: Store, userId: string, filter: { collectionId?: string; limit?: number }) {
  return store
    .all<SessionRow>(
      `${SELECT_SESSIONS}
       WHERE user_id = :userId AND deleted_at IS NULL AND ${IS_RECORDING}
         AND (:collectionId IS NULL
              OR session.id IN (SELECT session_id FROM collection_members WHERE collection_id = :collectionId))
       ORDER BY created_at DESC, session.id DESC LIMIT :limit`,
      { userId, collectionId: filter.collectionId ?? null, limit: filter.limit ?? -1 },
    )
    .map(sessionOf)
}

export function listTrashedSessions(store: Store, userId: string): WorkSession[] {
  return store
    .all<SessionRow>(`${SELECT_SESSIONS} WHERE user_id = ? AND deleted_at IS NOT NULL ORDER BY deleted_at DESC`, userId)
    .map((row) => ({ ...sessionOf(row), kept_until: endOfTrashTime(store, row.trashed_ms) }))
}

export function getSession(store: Store, userId: string, id: string): WorkSession | undefined {
  const row = store.get<SessionRow>(`${SELECT_SESSIONS} WHERE user_id = ? AND session.id = ?`, userId, id)
  return row && sessionOf(row)
}

export function getSessionsStats(store: Store, userId: string): SessionsStats {
  return store.one<SessionsStats>(
    `SELECT count(*) AS totalSessions, total(duration_sec) AS totalDurationSeconds,
            count(*) FILTER (WHERE created_at > ?) AS weekSessions
     FROM work_sessions AS session WHERE user_id = ? AND deleted_at IS NULL AND ${IS_RECORDING}`,
    store.timeIn(-7 * DAY),
    userId,
  )
}

export function countTrashedSessions(store: Store, userId: string): number {
  const sql = 'SELECT count(*) AS count FROM work_sessions WHERE user_id = ? AND deleted_at IS NOT NULL'
  return store.one<{ count: number }>(sql, userId).count
}

/** The person has chosen this name. */
export function renameSession(store: Store, userId: string, id: string, name: string): void {
  store.transaction(() => {
    const before = store.get<{ name: string }>(
      'SELECT name FROM work_sessions WHERE user_id = ? AND id = ?',
      userId,
      id,
    )
    if (!before) return
    store.run('UPDATE work_sessions SET name = ?, is_renamed = 1, updated_at = now() WHERE id = ?', name, id)
    fileByRules(store, userId, id, before.name)
  })
}

/** A meeting's title was typed, or is that of its calendar: nothing else is suggested in its place. */
export function keepMeetingTitle(store: Store, id: string): void {
  store.run("UPDATE work_sessions SET is_renamed = 1 WHERE id = ? AND name <> 'Untitled Meeting'", id)
}

/** For a session that an upload made before its recording was known. */
export function describeSession(
  store: Store,
  id: string,
  facts: Pick<NewSession, 'name' | 'sourceType' | 'durationSec' | 'createdAt'> & { calendarSeriesId: string | null },
): void {
  const before = store.one<{ name: string; user_id: string }>(
    'SELECT name, user_id FROM work_sessions WHERE id = ?',
    id,
  )
  store.run(
    `UPDATE work_sessions SET name = :name, source_type = :sourceType, duration_sec = :durationSec,
       calendar_series_id = coalesce(:calendarSeriesId, calendar_series_id), created_at = :createdAt
     WHERE id = :id`,
    { ...facts, id },
  )
  if (facts.name !== before.name) fileByRules(store, before.user_id, id, before.name)
}

export function setSessionDuration(store: Store, id: string, duration: Seconds): void {
  store.run('UPDATE work_sessions SET duration_sec = ? WHERE id = ?', duration, id)
}

function sessionOf({ streaming_session_id, trashed_ms: _, ...row }: SessionRow): WorkSession {
  return {
    ...row,
    status: row.media_status === 'completed' || row.media_status === 'failed' ? row.media_status : 'active',
    has_transcript: row.transcript_id !== null,
    settings: streaming_session_id ? { streamingSessionId: streaming_session_id } : {},
  }
}

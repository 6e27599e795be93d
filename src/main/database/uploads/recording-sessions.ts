/** One row for each capture and its temporary files. A row without an owner belongs to whoever is signed in. */

import { randomUUID } from 'node:crypto'
import type { UserId } from '@shared/ids'
import type { RecordingSessionRow, SessionStatus } from '@shared/recordings/session-row'
import { insertRow, limitOrAll, pickColumns, updateRows } from '../rows'
import { type Db, execute, selectAll } from '../statements'

type NewSession = Pick<RecordingSessionRow, 'session_id' | 'status' | 'recording_type'> & Partial<RecordingSessionRow>

/** Null while nobody is signed in: a capture can outlast a session. */
type Owner = string | null

// biome-ignore format: grouped by subject
const CHANGEABLE = [
  'status', 'phase', 'friendly_name', 'duration_sec', 'file_size_bytes', 'screenshot_count', 'screenshots',
  'temp_dir', 'temp_video_path', 'temp_audio_path', 'mp4_path', 'files_released_at',
  'video_delay_sec', 'audio_lead_sec', 'video_lag_sec', 'start_engine', 'start_language',
  'cut_start_sec', 'cut_end_sec',
  'video_media_id', 'audio_media_id', 'transcript_id', 'upload_queue_id', 'uploaded_at',
] as const

const IS_THEIRS = '(user_id = ? OR user_id IS NULL)'

export function createSession(db: Db, userId: Owner, session: NewSession): void {
  const now = Date.now()
  insertRow(db, 'recording_sessions', {
    id: randomUUID(),
    created_at: now,
    updated_at: now,
    ...pickColumns(withPhase(session), ['id', 'session_id', 'recording_type', 'created_at', ...CHANGEABLE]),
    user_id: userId,
  })
}

export function getSession(db: Db, userId: Owner, sessionId: string): RecordingSessionRow | null {
  return listWhere(db, userId, 'session_id = ?', [sessionId])[0] ?? null
}

/** Newest first. */
export function getRecentSessions(
  db: Db,
  userId: Owner,
  limit: number,
  includeDiscarded = false,
): RecordingSessionRow[] {
  return listWhere(db, userId, includeDiscarded ? 'true' : "status <> 'discarded'", [], limit)
}

export function getSessionsByStatus(db: Db, userId: Owner, status: SessionStatus): RecordingSessionRow[] {
  return listWhere(db, userId, 'status = ?', [status])
}

/** Of all users: deleting what is in the cloud is nobody's to see. */
export function getUploadedSessionsAwaitingRelease(db: Db): RecordingSessionRow[] {
  return selectAll(db, "SELECT * FROM recording_sessions WHERE status = 'uploaded' AND files_released_at IS NULL")
}

/** Of all users. Those that are on this computer only, with a film. */
export function getFinishedScreenSessions(db: Db): RecordingSessionRow[] {
  return selectAll(
    db,
    `SELECT * FROM recording_sessions
     WHERE recording_type = 'screen' AND status = 'stopped' AND mp4_path IS NOT NULL AND temp_audio_path IS NOT NULL`,
  )
}

/** The sessions whose screenshots mention the text anywhere: the caller looks closer. */
export function getSessionsMentioning(db: Db, userId: Owner, text: string): RecordingSessionRow[] {
  return listWhere(db, userId, "status <> 'discarded' AND instr(screenshots, ?) > 0", [text])
}

export function updateSession(db: Db, userId: Owner, sessionId: string, updates: Partial<RecordingSessionRow>): void {
  const changes = pickColumns(withPhase(updates), CHANGEABLE)
  updateRows(db, 'recording_sessions', changes, `session_id = ? AND ${IS_THEIRS}`, sessionId, userId)
}

/** An id that is not given leaves its column as it was. */
export function markSessionUploaded(
  db: Db,
  userId: Owner,
  sessionId: string,
  ids: { audioMediaId?: string | null; videoMediaId?: string | null; transcriptId?: string | null },
): void {
  updateSession(db, userId, sessionId, {
    status: 'uploaded',
    uploaded_at: Date.now(),
    audio_media_id: ids.audioMediaId || undefined,
    video_media_id: ids.videoMediaId || undefined,
    transcript_id: ids.transcriptId || undefined,
  })
}

/** The account had not written their words yet when they were marked. Its list tells which recordings they became. */
export function linkUploadedSessions(db: Db, userId: UserId): void {
  const sql = `
    UPDATE recording_sessions SET transcript_id = list.id FROM cached_transcripts list
    WHERE recording_sessions.user_id = @userId AND status = 'uploaded' AND transcript_id IS NULL
      AND list.user_id = @userId AND list.media_id IN (audio_media_id, video_media_id)`
  execute(db, sql, { userId })
}

export function deleteSessionRow(db: Db, userId: Owner, sessionId: string): void {
  execute(db, `DELETE FROM recording_sessions WHERE session_id = ? AND ${IS_THEIRS}`, sessionId, userId)
}

/** At start: a capture that the last run left open has ended. */
export function resetStuckSessions(db: Db): number {
  return updateRows(db, 'recording_sessions', { status: 'stopped', phase: 'stopped' }, "status = 'recording'")
}

/** Beyond the newest rows, deletes those that no longer stand for anything on this computer. */
export function cleanupOldSessions(db: Db, userId: Owner, keepCount = 20): number {
  const sql = `
    DELETE FROM recording_sessions
    WHERE (status = 'discarded' OR (status = 'uploaded' AND files_released_at IS NOT NULL))
      AND id IN (SELECT id FROM recording_sessions WHERE ${IS_THEIRS} ORDER BY created_at DESC LIMIT -1 OFFSET ?)`
  return execute(db, sql, userId, keepCount)
}

function withPhase(row: Partial<RecordingSessionRow>): Partial<RecordingSessionRow> {
  return { ...row, phase: row.phase ?? row.status }
}

function listWhere(db: Db, userId: Owner, condition: string, values: unknown[], limit?: number): RecordingSessionRow[] {
  const sql = `SELECT * FROM recording_sessions WHERE ${IS_THEIRS} AND ${condition} ORDER BY created_at DESC LIMIT ?`
  return selectAll(db, sql, userId, values, limitOrAll(limit))
}

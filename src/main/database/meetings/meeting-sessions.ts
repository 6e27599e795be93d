/** One row for each meeting. It belongs to the user who started it, and to the user of its save-queue row. */

import type { MeetingRow, ProcessingScope } from '@bridge/namespaces/meeting'
import type { StrandedStagingRow } from '@bridge/namespaces/offline/queue'
import { createLogger } from '@node/log'
import { asStagingId, type StagingId, type UserId } from '@shared/ids'
import { isNonEmptyText } from '@shared/json'
import { isLocalOnlyTranscriptId, LOCAL_STAGING_ID_PREFIX, localStagingIdOf, stagingIdOf } from '@shared/recordings/ids'
import { localChatIdOfMeeting } from '@shared/recordings/meeting-chat-id'
import { getLocalTitle } from '../local/titles'
import { insertRow, pickColumns, updateRows } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, selectValues, transaction } from '../statements'

const log = createLogger('meeting-db')

interface NewMeeting {
  id: string
  title: string
  detectionMethod: MeetingRow['detection_method']
  recordingSessionId?: string
  calendarEventId?: string
  attendees?: string[]
  meetingUrl?: string
  meetingPlatform?: string
  processingScope?: ProcessingScope
  userId?: UserId | null
}

const CHANGEABLE = [
  'title',
  'attendees',
  'status',
  'ended_at',
  'duration_sec',
  'transcript_id',
  'server_session_id',
] as const

const IS_LOCAL_STAGING = `id GLOB '${LOCAL_STAGING_ID_PREFIX}*'`
const STAGING_ID = `substr(meeting_sessions.id, ${LOCAL_STAGING_ID_PREFIX.length + 1})`
const HAS_NO_SYNC_ROW = `NOT EXISTS (SELECT 1 FROM offline_pending_sync WHERE client_staging_id = ${STAGING_ID})`
const IS_NOBODY_ELSES = `(coalesce(meeting_sessions.user_id, @userId) = @userId AND NOT EXISTS (
  SELECT 1 FROM meeting_save_queue save
  WHERE (save.id = meeting_sessions.id OR save.transcript_id = meeting_sessions.id) AND save.user_id <> @userId))`

/** Nothing of it was recorded, so there is nothing to recover. What was typed waits for the next meeting. */
const IS_UNSTARTED = `(status = 'failed' AND recording_session_id IS NULL AND transcript_id IS NULL
  AND NOT EXISTS (SELECT 1 FROM meeting_save_queue save WHERE save.id = meeting_sessions.id))`

/** A recording made here has two forms of id; its meeting row and notes are stored under `local-staging:`. */
export function meetingKeyOf(id: string): string {
  const stagingId = stagingIdOf(id)
  return stagingId ? localStagingIdOf(stagingId) : id
}

export function createMeetingSession(db: Db, meeting: NewMeeting): MeetingRow {
  const now = Date.now()
  const row: MeetingRow = {
    id: meetingKeyOf(meeting.id),
    recording_session_id: meeting.recordingSessionId ?? null,
    calendar_event_id: meeting.calendarEventId ?? null,
    title: meeting.title,
    attendees: meeting.attendees ? JSON.stringify(meeting.attendees) : null,
    meeting_url: meeting.meetingUrl ?? null,
    meeting_platform: meeting.meetingPlatform ?? null,
    status: 'recording',
    detection_method: meeting.detectionMethod,
    started_at: now,
    ended_at: null,
    duration_sec: null,
    transcript_id: null,
    server_session_id: null,
    created_at: now,
    updated_at: now,
    processing_scope: meeting.processingScope ?? null,
    cloud_ai_for_meeting: 0,
    user_id: meeting.userId ?? null,
  }
  insertRow(db, 'meeting_sessions', { ...row })
  return row
}

export function getMeetingSession(db: Db, id: string): MeetingRow | null {
  return selectRow(db, 'SELECT * FROM meeting_sessions WHERE id = ?', meetingKeyOf(id))
}

/** By the meeting's own id, or else by that of the recording that belongs to it. */
export function findMeetingSession(db: Db, id: string): MeetingRow | null {
  const sql = `
    SELECT * FROM meeting_sessions WHERE id = @id OR recording_session_id = @id ORDER BY id = @id DESC, created_at DESC`
  return selectRow(db, sql, { id: meetingKeyOf(id) })
}

/** Newest first, without the meetings of another account and those of which nothing was recorded. */
export function listMeetingSessions(db: Db, userId: UserId, limit: number): MeetingRow[] {
  const sql = `
    SELECT * FROM meeting_sessions WHERE ${IS_NOBODY_ELSES} AND NOT ${IS_UNSTARTED}
    ORDER BY started_at DESC LIMIT @limit`
  return selectAll(db, sql, { userId, limit })
}

/** Meetings with notes first, then the newest. */
export function listUnstartedMeetings(db: Db, userId: UserId): MeetingRow[] {
  const sql = `
    SELECT * FROM meeting_sessions WHERE ${IS_NOBODY_ELSES} AND ${IS_UNSTARTED}
    ORDER BY EXISTS (
      SELECT 1 FROM meeting_notes WHERE meeting_session_id = meeting_sessions.id AND trim(raw_content) <> ''
    ) DESC, created_at DESC`
  return selectAll(db, sql, { userId })
}

/** The notes and their pictures go to the meeting `id`. The rest of the unstarted one is deleted. */
export function continueUnstartedMeeting(db: Db, unstartedId: string, id: string): void {
  transaction(db, () => {
    for (const table of ['meeting_notes', 'meeting_note_pictures']) {
      execute(db, `UPDATE ${table} SET meeting_session_id = ? WHERE meeting_session_id = ?`, id, unstartedId)
    }
    deleteMeetingSession(db, unstartedId)
  })
}

/** The user's meetings from before that time that were never closed. */
export function listOpenMeetings(db: Db, userId: UserId, before: number): MeetingRow[] {
  const sql = `
    SELECT * FROM meeting_sessions
    WHERE status IN ('recording', 'paused', 'enhancing') AND created_at < @before AND ${IS_NOBODY_ELSES}`
  return selectAll(db, sql, { userId, before })
}

export function isMeetingOfAnotherUser(db: Db, userId: UserId, id: string): boolean {
  const sql = `
    SELECT 1 FROM meeting_sessions WHERE id = @id AND NOT ${IS_NOBODY_ELSES}
    UNION SELECT 1 FROM meeting_save_queue WHERE id = @id AND user_id <> @userId`
  return selectValue(db, sql, { id: meetingKeyOf(id), userId }) === 1
}

export function updateMeetingSession(db: Db, id: string, updates: Partial<MeetingRow>): void {
  updateRows(db, 'meeting_sessions', pickColumns(updates, CHANGEABLE), 'id = ?', meetingKeyOf(id))
}

/** Makes the parent that notes and chat need. A meeting that exists keeps its values. */
export function ensureMeetingSessionExists(db: Db, id: string): void {
  if (isLocalOnlyTranscriptId(id)) ensureLocalStagingMeetingSession(db, meetingKeyOf(id))
  else if (id) insertParent(db, id, 'Untitled Meeting')
}

/** The parent of what is written beside a recording made here takes that recording's title. */
function ensureLocalStagingMeetingSession(db: Db, id: string): void {
  if (!id.startsWith(LOCAL_STAGING_ID_PREFIX) || getMeetingSession(db, id)) return
  const stagingId = asStagingId(id.slice(LOCAL_STAGING_ID_PREFIX.length))
  insertParent(db, id, getLocalTitle(db, stagingId) ?? 'Local recording')
}

function insertParent(db: Db, id: string, title: string): void {
  const now = Date.now()
  const row = {
    id,
    title,
    status: 'completed',
    detection_method: 'manual',
    started_at: now,
    created_at: now,
    updated_at: now,
  }
  insertRow(db, 'meeting_sessions', row, '(id) DO NOTHING')
}

/** After a salvage: notes and chat that outlived their meeting's row get a new one. */
export function restoreMissingMeetings(db: Db): void {
  const sql = `
    SELECT meeting_session_id FROM meeting_notes UNION SELECT meeting_session_id FROM meeting_note_pictures
    UNION SELECT session_id FROM meeting_chat_messages
    EXCEPT SELECT id FROM meeting_sessions`
  transaction(db, () => {
    for (const id of selectValues<string>(db, sql)) ensureMeetingSessionExists(db, id)
  })
}

/** A meeting keeps the link to its first recording, and a finished one is never pointed at a new one. */
export function linkRecordingSessionToLiveMeeting(db: Db, id: string, recordingSessionId: string): boolean {
  if (!recordingSessionId) return false
  const where = "id = ? AND recording_session_id IS NULL AND status IN ('recording', 'paused')"
  return updateRows(db, 'meeting_sessions', { recording_session_id: recordingSessionId }, where, id) > 0
}

/** For a meeting of which nothing was recorded after all: its notes are for the next one. */
export function unlinkRecordingSession(db: Db, id: string): void {
  updateRows(db, 'meeting_sessions', { recording_session_id: null }, 'id = ?', meetingKeyOf(id))
}

/** Where the recording of a crashed meeting belongs when it is brought back. Never throws. */
export function resolveMeetingLocalModeHint(db: Db, userId: UserId, id: unknown): ProcessingScope | 'unknown' {
  if (!isNonEmptyText(id)) return 'unknown'
  const meetings = `meeting_sessions WHERE (id = @id OR recording_session_id = @id) AND ${IS_NOBODY_ELSES}`
  const sql = `
    SELECT coalesce(
      (SELECT processing_scope FROM ${meetings} AND processing_scope IN ('local', 'cloud') ORDER BY created_at DESC),
      (SELECT 'local' FROM ${meetings} AND ${IS_LOCAL_STAGING}),
      (SELECT 'cloud' FROM meeting_save_queue WHERE streaming_session_id = @id AND coalesce(user_id, @userId) = @userId)
    )`
  try {
    return selectValue<ProcessingScope>(db, sql, { id: meetingKeyOf(id), userId }) ?? 'unknown'
  } catch (error) {
    log.warn('resolveMeetingLocalModeHint failed:', error)
    return 'unknown'
  }
}

/** The one writer of the choice. A cloud meeting never carries it. */
export function setMeetingCloudAiChoice(db: Db, id: string, isOn: boolean): boolean {
  if (isLocalOnlyTranscriptId(id)) return false
  const where = "id = ? AND processing_scope IS NOT 'cloud'"
  return updateRows(db, 'meeting_sessions', { cloud_ai_for_meeting: Number(isOn) }, where, id) > 0
}

/** The meetings that became this recording. */
export function listMeetingsOfStagingId(db: Db, stagingId: StagingId): MeetingRow[] {
  return listMeetingsOfTranscript(db, localStagingIdOf(stagingId))
}

export function listMeetingsOfTranscript(db: Db, transcriptId: string): MeetingRow[] {
  return selectAll(db, 'SELECT * FROM meeting_sessions WHERE transcript_id = ?', transcriptId)
}

/** Meetings recorded here that have no pending-sync row, the last changed first. */
export function listMeetingsWithoutSyncRow(db: Db, userId: UserId): StrandedStagingRow[] {
  const sql = `
    SELECT ${STAGING_ID} AS client_staging_id, coalesce(nullif(title, ''), 'Local recording') AS title,
      started_at, updated_at
    FROM meeting_sessions WHERE ${IS_LOCAL_STAGING} AND ${HAS_NO_SYNC_ROW} AND ${IS_NOBODY_ELSES}
    ORDER BY updated_at DESC`
  return selectAll(db, sql, { userId })
}

/** Anything that was written beside the recording, by a person or a model, keeps its meeting row alive. */
export function dropEmptyLocalStagingSession(db: Db, stagingId: StagingId): void {
  const id = localStagingIdOf(stagingId)
  const sql = `
    SELECT 1 FROM meeting_sessions WHERE id = @id AND ${HAS_NO_SYNC_ROW}
      AND NOT EXISTS (SELECT 1 FROM meeting_chat_messages WHERE session_id = @id)
      AND NOT EXISTS (
        SELECT 1 FROM meeting_notes WHERE meeting_session_id = @id
          AND trim(concat(raw_content, enhanced_content, sections_json), char(9, 10, 13, 32)) <> ''
      )`
  if (selectValue(db, sql, { id })) deleteMeetingSession(db, id)
}

/** With its notes, their pictures and both copies of its chat. */
export function deleteMeetingSession(db: Db, meetingId: string): void {
  const id = meetingKeyOf(meetingId)
  transaction(db, () => {
    execute(db, 'DELETE FROM meeting_notes WHERE meeting_session_id = ?', id)
    execute(db, 'DELETE FROM meeting_note_pictures WHERE meeting_session_id = ?', id)
    execute(db, 'DELETE FROM meeting_chat_messages WHERE session_id = ?', id)
    execute(db, 'DELETE FROM local_chat_sessions WHERE id = ?', localChatIdOfMeeting(id))
    execute(db, 'DELETE FROM meeting_sessions WHERE id = ?', id)
  })
}

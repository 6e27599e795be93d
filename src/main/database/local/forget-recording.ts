import type { StagingId, UserId } from '@shared/ids'
import { localIdOf, localIdsOf, localStagingIdOf, stagingIdOf } from '@shared/recordings/ids'
import {
  deleteMeetingSession,
  getMeetingSession,
  isMeetingOfAnotherUser,
  listMeetingsOfStagingId,
} from '../meetings/meeting-sessions'
import { forgetChatsAbout } from '../offline-first/cached-chats'
import { type Db, execute, transaction } from '../statements'
import { getRecordingOwnerId } from '../sync/pending-sync'
import { listSyncedStagingIds } from './audio-paths'
import { dropTextsOfUnlinkedLlmJobs } from './llm-queue'
import { pruneShotsOfDeletedSessions } from './screenshot-text'

const IS_ONE_OF_ITS_IDS = 'IN (SELECT value FROM json_each(@ids))'
const PAYLOAD_NAMES_IT = `
  json_valid(payload_json) AND EXISTS (SELECT 1 FROM json_tree(payload_json) WHERE atom ${IS_ONE_OF_ITS_IDS})`

/** Every table that keeps something of a user under the id of any recording. A new such table is added here. */
const ROWS_OF_ANY_RECORDING = {
  cloud_sync_queue: PAYLOAD_NAMES_IT,
  local_chat_sessions: `source_transcript_id ${IS_ONE_OF_ITS_IDS}`,
  local_screenshot_text: `transcript_id ${IS_ONE_OF_ITS_IDS}`,
  local_translation_overlays: `server_transcript_id ${IS_ONE_OF_ITS_IDS}`,
  local_translations: `recording_id ${IS_ONE_OF_ITS_IDS}`,
  meeting_save_queue: `transcript_id ${IS_ONE_OF_ITS_IDS}`,
  post_processing_queue: `transcript_id ${IS_ONE_OF_ITS_IDS}`,
}

/** And those that only know local recordings. */
const ROWS_OF_LOCAL_RECORDING = {
  bulk_cloud_sync_items: 'client_staging_id = @stagingId',
  local_collection_members: 'client_staging_id = @stagingId',
  local_voice_matches: 'client_staging_id = @stagingId',
  offline_llm_queue: PAYLOAD_NAMES_IT,
  offline_pending_sync: 'client_staging_id = @stagingId',
  offline_sync_video_legs: 'client_staging_id = @stagingId',
  offline_transcribe_queue: 'client_staging_id = @stagingId',
  sync_video_precompress: 'client_staging_id = @stagingId',
}

/** The recordings that were deleted for good since the start. */
const forgotten = new WeakMap<Db, Set<StagingId>>()

/** Deleted for good means that none of its words stay behind. The caller has checked that it is the user's. */
export function forgetLocalRecording(db: Db, userId: UserId, stagingId: StagingId): void {
  forgotten.set(db, (forgotten.get(db) ?? new Set()).add(stagingId))
  const values = { userId, stagingId, ids: JSON.stringify([stagingId, ...localIdsOf(stagingId)]) }
  transaction(db, () => {
    deleteMeetingSession(db, localStagingIdOf(stagingId))
    for (const { id } of listMeetingsOfStagingId(db, stagingId)) {
      if (!isMeetingOfAnotherUser(db, userId, id)) deleteMeetingSession(db, id)
    }
    for (const table of ['local_transcript_enrichment', 'local_transcript_chapters', 'local_recording_titles']) {
      execute(db, `DELETE FROM ${table} WHERE staging_id = ?`, stagingId)
    }
    forgetChatsAbout(db, userId, values.ids)
    deleteOwnedRows(db, { ...ROWS_OF_ANY_RECORDING, ...ROWS_OF_LOCAL_RECORDING }, values)
    unlinkScreenRecording(db, userId, values.ids)
    dropTextsOfUnlinkedLlmJobs(db, userId)
    forgetAnswersFrom(db, userId, localIdOf(stagingId))
  })
}

/**
 * Whether notes belong to a recording that was deleted for good. A page that had it open may still be storing what was
 * typed, which would list the recording again. The same file may have been transcribed once more since, under the same id:
 * any trace of such a recording, here or in the account, counts.
 */
export function isOfForgottenRecording(db: Db, notesKey: string): boolean {
  const stagingId = stagingIdOf(notesKey)
  if (!stagingId || !forgotten.get(db)?.has(stagingId)) return false
  const isListed = getMeetingSession(db, notesKey) !== null || getRecordingOwnerId(db, stagingId) !== null
  return !isListed && !listSyncedStagingIds(db).has(stagingId)
}

/** What was made on this computer of a recording in the cloud. Its cached copy and its meeting are deleted elsewhere. */
export function forgetCloudRecording(db: Db, userId: UserId, transcriptId: string): void {
  const ids = JSON.stringify([transcriptId])
  forgetChatsAbout(db, userId, ids)
  deleteOwnedRows(db, ROWS_OF_ANY_RECORDING, { userId, ids })
  forgetSentScreenRecording(db, userId, ids)
  unlinkScreenRecording(db, userId, ids)
  forgetAnswersFrom(db, userId, transcriptId)
}

/** An answer over many recordings names those that it was read from, behind its text, and quotes them. */
function forgetAnswersFrom(db: Db, userId: UserId, recordingId: string): void {
  const sql = `
    DELETE FROM local_chat_messages WHERE role = 'assistant' AND instr(content, ?)
      AND session_id IN (SELECT id FROM local_chat_sessions WHERE user_id = ?)`
  execute(db, sql, encodeURIComponent(JSON.stringify(recordingId)), userId)
}

/** The files went when the recording had arrived in the account: only its name and the text of its slides are left. */
function forgetSentScreenRecording(db: Db, userId: UserId, ids: string): void {
  const sql = `
    DELETE FROM recording_sessions
    WHERE user_id = @userId AND transcript_id ${IS_ONE_OF_ITS_IDS} AND files_released_at IS NOT NULL`
  execute(db, sql, { userId, ids })
  pruneShotsOfDeletedSessions(db)
}

/** The screen recording that it was made of stays, and can be transcribed again. */
function unlinkScreenRecording(db: Db, userId: UserId, ids: string): void {
  const sql = `UPDATE recording_sessions SET transcript_id = NULL WHERE user_id = @userId AND transcript_id ${IS_ONE_OF_ITS_IDS}`
  execute(db, sql, { userId, ids })
}

function deleteOwnedRows(db: Db, tables: Record<string, string>, values: Record<string, string>): void {
  for (const [table, belongsToIt] of Object.entries(tables)) {
    execute(db, `DELETE FROM ${table} WHERE user_id = @userId AND ${belongsToIt}`, values)
  }
}

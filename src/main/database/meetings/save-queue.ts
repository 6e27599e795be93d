/** The durable queue of meeting saves. A row is written before any upload starts, and may be a meeting's only copy. */

import type { RecoveryEntry } from '@bridge/namespaces/meeting'
import type { SaveQueueRow } from '@bridge/namespaces/save-queue'
import { AppError } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'
import { stagingIdOf } from '@shared/recordings/ids'
import { localChatIdOfMeeting } from '@shared/recordings/meeting-chat-id'
import { insertRow, pickColumns, updateRows } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, selectValues, transaction } from '../statements'
import { deleteMeetingSession, isMeetingOfAnotherUser, updateMeetingSession } from './meeting-sessions'

/** A failed save is tried this often by itself; after that it waits for the person. */
const MAX_AUTOMATIC_RETRIES = 3

// biome-ignore format: grouped by subject
const CHANGEABLE = [
  'status', 'retry_count', 'error_message',
  'title', 'notes_markdown', 'transcript_json', 'attendees_json', 'speaker_names_json', 'enhanced_markdown',
  'template_id', 'model_id', 'project_id', 'skip_enhance', 'offline_json',
  'streaming_session_id', 'backup_id', 'audio_path', 'transcript_id', 'media_id',
  'r2_upload_id', 'r2_storage_path', 'r2_parts_json', 'last_part_at',
] as const

export class SaveQueueCompletionInvariantError extends AppError {
  constructor(
    code: 'NOT_FOUND' | 'MISSING_IDS' | 'ILLEGAL_PRIOR_STATUS',
    message: string,
    readonly details: Partial<Pick<SaveQueueRow, 'id' | 'status' | 'transcript_id' | 'media_id'>>,
  ) {
    super(code, message)
  }
}

/**
 * Returns whether a new row was written. A row that exists is left as it is, except for the one that a live upload
 * created: that one receives the meeting's content, which is only known at Stop.
 */
export function insertSaveQueueItem(
  db: Db,
  userId: UserId,
  item: Pick<SaveQueueRow, 'id'> & Partial<SaveQueueRow>,
): boolean {
  const now = Date.now()
  const row = {
    ...changeableOf(item),
    id: item.id,
    user_id: userId,
    created_at: item.created_at ?? now,
    updated_at: now,
  }
  return transaction(db, () => {
    if (isMeetingOfAnotherUser(db, userId, item.id)) throw new AppError('UNAUTHORIZED', 'Unauthorized')
    const isNew = insertRow(db, 'meeting_save_queue', row, '(id) DO NOTHING')
    if (isNew) linkMeetingToTranscript(db, item.id, item)
    else if (isAwaitingContent(getSaveQueueItem(db, userId, item.id))) {
      updateSaveQueueItem(db, userId, item.id, contentOf(item))
    }
    return isNew
  })
}

export function getSaveQueueItem(db: Db, userId: UserId, id: string): SaveQueueRow | null {
  return selectRow(db, 'SELECT * FROM meeting_save_queue WHERE id = ? AND user_id = ?', id, userId)
}

/** The newest, should there be several. */
export function findSaveQueueItemByTranscript(db: Db, userId: UserId, transcriptId: string): SaveQueueRow | null {
  const sql = 'SELECT * FROM meeting_save_queue WHERE transcript_id = ? AND user_id = ? ORDER BY created_at DESC'
  return selectRow(db, sql, transcriptId, userId)
}

/** A saved meeting's `audio_path` is set only when its recording has the sound. */
export function isSavedWithoutAudio(db: Db, streamingSessionId: string): boolean {
  const sql =
    'SELECT id FROM meeting_save_queue WHERE streaming_session_id = ? AND media_id NOT NULL AND audio_path IS NULL'
  return selectRow(db, sql, streamingSessionId) !== null
}

/** Whether the meeting's recording is in a library, whoever's it is. The media id is the last thing that a save learns. */
export function isMeetingSaved(db: Db, id: string): boolean {
  return selectValue(db, 'SELECT 1 FROM meeting_save_queue WHERE id = ? AND media_id IS NOT NULL', id) === 1
}

/** The recordings, of every account, that a save on this computer has begun and may still have to write. */
export function listStagingIdsOfOpenSaves(db: Db): StagingId[] {
  const sql = 'SELECT transcript_id FROM meeting_save_queue WHERE transcript_id IS NOT NULL AND media_id IS NULL'
  return selectValues<string>(db, sql).flatMap((id) => stagingIdOf(id) ?? [])
}

/** Oldest first. */
export function getAllNonCompleteSaveQueueItems(db: Db, userId: UserId): SaveQueueRow[] {
  const sql = "SELECT * FROM meeting_save_queue WHERE user_id = ? AND status <> 'complete' ORDER BY created_at"
  return selectAll(db, sql, userId)
}

/** The saves that are still driven without being asked. */
export function getPendingSaveQueueItems(db: Db, userId: UserId): SaveQueueRow[] {
  return getAllNonCompleteSaveQueueItems(db, userId).filter(
    ({ status, retry_count }) => status !== 'failed' || retry_count < MAX_AUTOMATIC_RETRIES,
  )
}

export function updateSaveQueueItem(db: Db, userId: UserId, id: string, updates: Partial<SaveQueueRow>): void {
  const changes = changeableOf(updates)
  if (Object.keys(changes).length === 0) return
  transaction(db, () => {
    const stamped = { ...changes, ...pickColumns(updates, ['updated_at']) }
    if (updateRows(db, 'meeting_save_queue', stamped, 'id = ? AND user_id = ?', id, userId) === 0) {
      throw new AppError('NOT_FOUND', `No save-queue row for ${id}`)
    }
    linkMeetingToTranscript(db, id, updates)
  })
}

export function deleteSaveQueueItem(db: Db, userId: UserId, id: string): void {
  execute(db, 'DELETE FROM meeting_save_queue WHERE id = ? AND user_id = ?', id, userId)
}

/** A meeting with its notes, its chat and its save row; all of it or nothing. The caller has checked whose it is. */
export function deleteMeetingWithSave(db: Db, id: string): void {
  transaction(db, () => {
    execute(db, 'DELETE FROM meeting_save_queue WHERE id = ?', id)
    deleteMeetingSession(db, id)
  })
}

/** The unfinished saves that began after that time, newest first. */
export function listRecoveryEntries(db: Db, userId: UserId, after: number): RecoveryEntry[] {
  const sql = `
    SELECT save.id AS sessionId, coalesce(save.title, 'Untitled Meeting') AS title,
      coalesce(duration_sec, (nullif(ended_at, 0) - nullif(started_at, 0)) / 1000.0, 0) AS duration,
      save.created_at AS createdAt, save.status, skip_enhance AS skipEnhance
    FROM meeting_save_queue save LEFT JOIN meeting_sessions USING (id)
    WHERE save.user_id = ? AND save.status <> 'complete' AND save.created_at > ?
    ORDER BY save.created_at DESC`
  return selectAll<RecoveryEntry>(db, sql, userId, after).map((row) => ({
    ...row,
    skipEnhance: Boolean(row.skipEnhance),
  }))
}

/** The only way to `complete`. Pages delete their audio backup after it, so it insists on a finished upload. */
export function markSaveQueueCompleted(
  db: Db,
  userId: UserId,
  id: string,
  options: { enhancedMarkdown?: string | null; allowFromUploading?: boolean } = {},
): 'completed' | 'noop' {
  const row = getSaveQueueItem(db, userId, id)
  if (!row) throw new SaveQueueCompletionInvariantError('NOT_FOUND', `No save-queue row for ${id}`, { id })
  const writeUp = typeof options.enhancedMarkdown === 'string' ? { enhanced_markdown: options.enhancedMarkdown } : null
  if (row.status === 'complete') {
    if (writeUp) updateRows(db, 'meeting_save_queue', { ...writeUp, updated_at: row.updated_at }, 'id = ?', id)
    return 'noop'
  }
  assertCompletable(row, options.allowFromUploading === true)
  updateRows(db, 'meeting_save_queue', { status: 'complete', error_message: null, ...writeUp }, 'id = ?', id)
  return 'completed'
}

function assertCompletable({ id, status, transcript_id, media_id }: SaveQueueRow, allowFromUploading: boolean): void {
  const details = { id, status, transcript_id, media_id }
  if (!transcript_id || !media_id) {
    const message = `Cannot complete ${id}: transcript_id or media_id is empty`
    throw new SaveQueueCompletionInvariantError('MISSING_IDS', message, details)
  }
  if (status !== 'uploaded' && status !== 'enhancing' && !(status === 'uploading' && allowFromUploading)) {
    throw new SaveQueueCompletionInvariantError('ILLEGAL_PRIOR_STATUS', `Cannot complete ${id} from ${status}`, details)
  }
}

function isAwaitingContent(row: SaveQueueRow | null): boolean {
  return row?.status === 'uploading_incremental' && !row.transcript_json
}

/** Without the status and empty values, so that the state of the running upload is kept. */
function contentOf(item: Partial<SaveQueueRow>): Partial<SaveQueueRow> {
  return Object.fromEntries(Object.entries(item).filter(([name, value]) => name !== 'status' && value !== null))
}

function changeableOf(row: Partial<SaveQueueRow>) {
  return pickColumns(row.status === 'complete' ? { ...row, status: undefined } : row, CHANGEABLE)
}

/** The meeting's choice about cloud AI, and what was asked beside it, are found again by its transcript. */
function linkMeetingToTranscript(db: Db, id: string, { transcript_id }: Partial<SaveQueueRow>): void {
  if (!transcript_id) return
  updateMeetingSession(db, id, { transcript_id })
  updateRows(db, 'local_chat_sessions', { source_transcript_id: transcript_id }, 'id = ?', localChatIdOfMeeting(id))
}

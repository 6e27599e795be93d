/** The parts of a meeting's audio that went up while it was recorded, kept in its save-queue row. */

import type { IncrementalUploadState, R2PartRecord, SaveQueueRow, UploadedPart } from '@bridge/namespaces/save-queue'
import { part as partSchema } from '@bridge/schemas/save-queue'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { type Db, selectRow, transaction } from '../statements'
import { parseListOf } from '../stored-json'
import { findMeetingSession } from './meeting-sessions'
import { getSaveQueueItem, insertSaveQueueItem, updateSaveQueueItem } from './save-queue'

/** The ids of the recording that is running now. */
interface LiveRecording {
  sessionId?: string | null
  meetingSessionId?: string | null
}

/** The first part arrives long before Stop, so it creates the meeting's row. */
export function recordIncrementalPartUpload(
  db: Db,
  userId: UserId,
  upload: UploadedPart,
  live: LiveRecording,
): { totalParts: number; totalBytes: number } {
  const { sessionId } = upload
  return transaction(db, () => {
    const row = findRow(db, userId, sessionId) ?? createRow(db, userId, sessionId, live)
    if (!row) throw new AppError('NOT_FOUND', `No save-queue row for ${sessionId}`)
    return addPart(db, userId, row, upload)
  })
}

/** Returns null when the session belongs to no meeting, or the meeting's row is another user's. */
function createRow(db: Db, userId: UserId, sessionId: string, live: LiveRecording): SaveQueueRow | null {
  const isLive = sessionId === live.sessionId || sessionId === live.meetingSessionId
  const liveMeetingId = isLive ? live.meetingSessionId : null
  const meeting = findMeetingSession(db, liveMeetingId ?? sessionId)
  const id = liveMeetingId ?? meeting?.id
  if (!id) return null
  const streamingSessionId = sessionId === id ? (isLive ? live.sessionId : meeting?.recording_session_id) : sessionId
  insertSaveQueueItem(db, userId, { id, title: meeting?.title })
  const row = getSaveQueueItem(db, userId, id)
  if (row && !row.streaming_session_id)
    updateSaveQueueItem(db, userId, id, { streaming_session_id: streamingSessionId })
  return row
}

/** A part that was sent again replaces its first record; the parts of an abandoned upload are dropped. */
function addPart(db: Db, userId: UserId, row: SaveQueueRow, { uploadId, storagePath, part }: UploadedPart) {
  const earlier = row.r2_upload_id === uploadId ? partsOf(row) : []
  const parts = [...earlier.filter(({ partNumber }) => partNumber !== part.partNumber), part]
  updateSaveQueueItem(db, userId, row.id, {
    status: row.status === 'pending_upload' ? 'uploading_incremental' : row.status,
    r2_upload_id: uploadId,
    r2_storage_path: storagePath,
    r2_parts_json: JSON.stringify(parts.sort((a, b) => a.partNumber - b.partNumber)),
    last_part_at: Date.now(),
  })
  return { totalParts: parts.length, totalBytes: parts.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0) }
}

export function getIncrementalMultipartState(db: Db, userId: UserId, sessionId: string): IncrementalUploadState | null {
  const row = findRow(db, userId, sessionId)
  if (!row?.r2_upload_id || !row.r2_storage_path) return null
  return {
    uploadId: row.r2_upload_id,
    storagePath: row.r2_storage_path,
    parts: partsOf(row),
    lastPartAt: row.last_part_at,
  }
}

/** The uploader may know the meeting only by its streaming session. */
function findRow(db: Db, userId: UserId, sessionId: string): SaveQueueRow | null {
  const sql = `
    SELECT * FROM meeting_save_queue WHERE (id = @sessionId OR streaming_session_id = @sessionId) AND user_id = @userId
    ORDER BY id = @sessionId DESC`
  return selectRow(db, sql, { sessionId, userId })
}

function partsOf(row: SaveQueueRow): R2PartRecord[] {
  return parseListOf(partSchema, row.r2_parts_json)
}

/** The durable queue of screen and file uploads. A row without an owner belongs to whoever is signed in. */

import type { UploadQueueRow } from '@bridge/namespaces/upload-queue'
import type { UserId } from '@shared/ids'
import { insertRow, pickColumns, updateRows } from '../rows'
import { type Db, execute, selectAll, selectValue } from '../statements'

export type NewUpload = Pick<UploadQueueRow, 'id' | 'session_id' | 'friendly_name'> & Partial<UploadQueueRow>

// biome-ignore format: grouped by subject
const ITEM_COLUMNS = [
  'friendly_name', 'duration', 'is_native_recording',
  'status', 'phase', 'progress', 'error', 'retry_count',
  'server_session_id', 'audio_media_id', 'video_media_id',
] as const

/** What earlier attempts left behind. A new row starts without it, also when it is copied from an old one. */
// biome-ignore format: grouped by subject
const ATTEMPT_COLUMNS = [
  'next_attempt_at', 'screenshots_posted',
  'audio_pending_media_id', 'audio_attempt',
  'video_pending_media_id', 'video_attempt',
] as const

const CHANGEABLE = [...ITEM_COLUMNS, ...ATTEMPT_COLUMNS]

const IS_THEIRS = '(user_id = ? OR user_id IS NULL)'
const IS_OPEN = "status IN ('pending', 'uploading')"

export function enqueueUpload(db: Db, userId: UserId, item: NewUpload): void {
  const now = Date.now()
  insertRow(db, 'upload_queue', {
    status: 'pending',
    ...pickColumns(item, ['id', 'session_id', ...ITEM_COLUMNS]),
    kind: item.kind === 'file' || item.kind === 'meeting-video' ? item.kind : 'screen',
    user_id: userId,
    created_at: item.created_at ?? now,
    updated_at: item.updated_at ?? now,
  })
}

/** Oldest first. */
export function getAllUploads(db: Db, userId: UserId): UploadQueueRow[] {
  return listWhere(db, userId, 'true')
}

export function getActiveUpload(db: Db, userId: UserId): UploadQueueRow | null {
  return listWhere(db, userId, "status = 'uploading'")[0] ?? null
}

/** Whoever it belongs to. */
export function hasRunningUpload(db: Db): boolean {
  return selectValue(db, "SELECT EXISTS (SELECT 1 FROM upload_queue WHERE status = 'uploading')") === 1
}

export function getNonTerminalUploadForSession(db: Db, userId: UserId, sessionId: string): UploadQueueRow | null {
  return listWhere(db, userId, `session_id = ? AND ${IS_OPEN}`, sessionId)[0] ?? null
}

export function updateUploadItem(db: Db, userId: UserId, id: string, updates: Partial<UploadQueueRow>): void {
  updateRows(db, 'upload_queue', pickColumns(updates, CHANGEABLE), `id = ? AND ${IS_THEIRS}`, id, userId)
}

export function removeUploadItem(db: Db, userId: UserId, id: string): void {
  execute(db, `DELETE FROM upload_queue WHERE id = ? AND ${IS_THEIRS}`, id, userId)
}

export function clearCompletedUploads(db: Db, userId: UserId): void {
  execute(db, `DELETE FROM upload_queue WHERE status = 'completed' AND ${IS_THEIRS}`, userId)
}

/** At start: what the last run was sending waits again. */
export function resetStuckUploads(db: Db): number {
  return updateRows(db, 'upload_queue', { status: 'pending' }, "status = 'uploading'")
}

/** At start: of an owner's open uploads of one session only the first stays. */
export function collapseDuplicateNonTerminalUploads(db: Db): number {
  const sql = `
    DELETE FROM upload_queue AS later WHERE ${IS_OPEN} AND EXISTS (
      SELECT 1 FROM upload_queue WHERE ${IS_OPEN} AND session_id = later.session_id AND user_id IS later.user_id
        AND (created_at, id) < (later.created_at, later.id)
    )`
  return execute(db, sql)
}

function listWhere(db: Db, userId: UserId, condition: string, ...values: unknown[]): UploadQueueRow[] {
  const sql = `SELECT * FROM upload_queue WHERE ${IS_THEIRS} AND ${condition} ORDER BY created_at, id`
  return selectAll(db, sql, userId, ...values)
}

/** The smaller copies of screen videos that are made for the cloud. Only `sync/video` writes here. */
import type { StagingId, UserId } from '@shared/ids'
import type { SyncVideoQuality } from '@shared/recordings/sync-video'
import { insertRow, replacing, updateRows } from '../rows'
import { type Db, execute, selectAll, selectRow } from '../statements'

export interface VideoCopyRow {
  client_staging_id: StagingId
  user_id: UserId
  video_path: string
  state: 'pending' | 'running' | 'done' | 'failed' | 'cancelled'
  error_text: string | null
  output_path: string | null
  output_bytes: number | null
  quality: SyncVideoQuality | null
  /** Of the video, when the copy was made. */
  source_size: number | null
  source_mtime_ms: number | null
  made_at: number | null
  /** When it was queued, the last time. */
  created_at: number
  updated_at: number
}

type VideoCopyState = VideoCopyRow['state']

const TABLE = 'sync_video_precompress'

/** Queues a copy again unless one is being made. Returns whether it did. */
export function enqueuePrecompress(
  db: Db,
  job: { clientStagingId: StagingId; userId: UserId; videoPath: string; state?: 'pending' | 'running' },
  now = Date.now(),
): boolean {
  const row = {
    client_staging_id: job.clientStagingId,
    user_id: job.userId,
    video_path: job.videoPath,
    state: job.state ?? 'pending',
    error_text: null,
    created_at: now,
    updated_at: now,
  }
  const { client_staging_id: _, ...replaced } = row
  const isIdle = `WHERE ${TABLE}.state <> 'running'`
  return insertRow(db, TABLE, row, `(client_staging_id) ${replacing(...Object.keys(replaced))} ${isIdle}`)
}

export function getPrecompress(db: Db, stagingId: StagingId): VideoCopyRow | null {
  return selectRow(db, `SELECT * FROM ${TABLE} WHERE client_staging_id = ?`, stagingId)
}

export function listPrecompress(db: Db): VideoCopyRow[] {
  return selectAll(db, `SELECT * FROM ${TABLE}`)
}

/** The one that waits the longest, of those queued by then. */
export function nextPrecompress(db: Db, queuedBy: number): VideoCopyRow | null {
  const sql = `SELECT * FROM ${TABLE} WHERE state = 'pending' AND created_at <= ? ORDER BY created_at, rowid LIMIT 1`
  return selectRow(db, sql, queuedBy)
}

/** With `whileIn` only a job in that state. Returns whether it changed. */
export function setRow(
  db: Db,
  stagingId: StagingId,
  changes: Partial<Omit<VideoCopyRow, 'client_staging_id'>>,
  whileIn?: VideoCopyState,
): boolean {
  const where = `client_staging_id = ? AND state = coalesce(?, state)`
  return updateRows(db, TABLE, changes, where, stagingId, whileIn ?? null) > 0
}

/** Copies that a quit or a crash cut off. */
export function resetRunningPrecompress(db: Db): void {
  updateRows(db, TABLE, { state: 'pending' }, "state = 'running'")
}

export function deletePrecompress(db: Db, stagingId: StagingId): void {
  execute(db, `DELETE FROM ${TABLE} WHERE client_staging_id = ?`, stagingId)
}

/**
 * One row for each recording made on this computer, until all of it is in the cloud: its entry in the lists and its
 * ticket for the way up. Every writer names the states it may start from, so one that lost a race changes nothing.
 */

import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { createLogger } from '@node/log'
import type { StagingId, UserId } from '@shared/ids'
import { deriveCloudSyncOptedOut } from '@shared/recordings/levels'
import { dropEmptyLocalStagingSession } from '../meetings/meeting-sessions'
import { type Columns, insertRow, updateRows } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue } from '../statements'

const log = createLogger('offline-sync-state')

const HAS_TRACE = '(error_text IS NOT NULL OR audio_media_id IS NOT NULL)'

export interface NewSyncRow
  extends Pick<OfflineSyncRow, 'id' | 'user_id' | 'client_staging_id' | 'staging_json_path' | 'staging_audio_path'>,
    Partial<Pick<OfflineSyncRow, 'surface' | 'source_filename' | 'translated_to'>> {
  duration_seconds: number
  language: string
  stt_model_id: string
  /** Written with the row: no crash can leave a private recording bound for the cloud. */
  sync_scope: OfflineSyncRow['sync_scope']
  initial_state?: 'enriching' | 'pending'
  /** A recording is dated by its end. Its save may have had to wait. */
  ended_at?: number
}

/** Returns whether the recording is new. A second call can only add the media path that the first one lacked. */
export function enqueueSyncRow(db: Db, { initial_state = 'pending', ended_at, ...row }: NewSyncRow): boolean {
  const now = Date.now()
  const columns = {
    ...row,
    state: initial_state,
    cloud_sync_opted_out: deriveCloudSyncOptedOut(row.sync_scope),
    created_at: Math.min(ended_at ?? now, now),
    updated_at: now,
  }
  if (insertRow(db, 'offline_pending_sync', columns, '(client_staging_id) DO NOTHING')) return true
  if (row.staging_audio_path) backfillStagingAudioPath(db, row.user_id, row.client_staging_id, row.staging_audio_path)
  return false
}

export function getSyncRow(db: Db, id: string): OfflineSyncRow | null {
  return selectRow(db, 'SELECT * FROM offline_pending_sync WHERE id = ?', id)
}

/** For background work, which belongs to the recording's owner whoever is signed in. Null once it is deleted. */
export function getRecordingOwnerId(db: Db, stagingId: StagingId): UserId | null {
  return selectValue(db, 'SELECT user_id FROM offline_pending_sync WHERE client_staging_id = ?', stagingId)
}

export function isTrashedSyncRow(row: OfflineSyncRow): boolean {
  return row.trashed_at !== null
}

/** An earlier attempt to send it may have got through. */
export function hasTrace({ server_transcript_id, error_text, audio_media_id }: OfflineSyncRow): boolean {
  return [server_transcript_id, error_text, audio_media_id].some((trace) => trace !== null)
}

export function isCloudBound(row: OfflineSyncRow): boolean {
  return row.cloud_sync_opted_out === 0
}

/** Null also for a recording of somebody else. */
export function getSyncRowByStagingId(db: Db, userId: UserId, stagingId: StagingId): OfflineSyncRow | null {
  const sql = 'SELECT * FROM offline_pending_sync WHERE client_staging_id = ? AND user_id = ?'
  return selectRow(db, sql, stagingId, userId)
}

/** The rows of the user among them, in any order. */
export function listSyncRowsByStagingId(db: Db, userId: UserId, stagingIds: StagingId[]): OfflineSyncRow[] {
  const sql = `
    SELECT * FROM offline_pending_sync
    WHERE client_staging_id IN (SELECT value FROM json_each(?)) AND user_id = ?`
  return selectAll(db, sql, JSON.stringify(stagingIds), userId)
}

/** Oldest first. A recording kept here stays listed in the Trash too: it is only settled, never sent. */
export function listPending(db: Db, userId: UserId): OfflineSyncRow[] {
  return listWhere(db, userId, "state = 'pending' AND (trashed_at IS NULL OR cloud_sync_opted_out = 1)")
}

/**
 * What the library shows of this computer, newest first. Of a recording whose words are in the account, the copy there is
 * shown, also when its sound was refused.
 */
export function listLocalAndPendingSync(db: Db, userId: UserId): OfflineSyncRow[] {
  const isUnderWay = "state NOT IN ('synced', 'failed')"
  const isOnlyHere = "server_transcript_id IS NULL AND (state = 'failed' OR cloud_sync_opted_out = 1)"
  return listWhere(db, userId, `trashed_at IS NULL AND (${isUnderWay} OR (${isOnlyHere}))`).reverse()
}

/** Everything outside the Trash that is still on its way, or failed on it. */
export function listUnsettled(db: Db, userId: UserId): OfflineSyncRow[] {
  return listWhere(db, userId, "trashed_at IS NULL AND state <> 'synced'")
}

export function listAllForUser(db: Db, userId: UserId): OfflineSyncRow[] {
  return listWhere(db, userId, 'true')
}

/** Those that the person keeps here, and those whose sync was given up before anything had arrived. */
export function listLocalOnly(db: Db, userId: UserId): OfflineSyncRow[] {
  const isGivenUp = "state = 'failed' AND server_transcript_id IS NULL"
  return listWhere(db, userId, `(cloud_sync_opted_out = 1 OR (${isGivenUp}))`)
}

export function listFailedRows(db: Db, userId: UserId): OfflineSyncRow[] {
  return listWhere(db, userId, "state = 'failed'")
}

export function listMediaUploadPending(db: Db, userId: UserId): OfflineSyncRow[] {
  return listWhere(db, userId, "state = 'synced' AND media_upload_pending = 1")
}

/** Recordings whose upload is under way, or was when the application last ended. */
export function listUploading(db: Db, userId: UserId): OfflineSyncRow[] {
  return listWhere(db, userId, "state = 'uploading'")
}

/** The cloud has all of their words and sound; what belongs to them may still have to follow. */
export function listArrived(db: Db, userId: UserId): OfflineSyncRow[] {
  return listWhere(db, userId, "state = 'synced' AND server_transcript_id IS NOT NULL AND media_upload_pending = 0")
}

/** Their words are in the cloud, and more is to follow. */
export function listUnfinished(db: Db, userId: UserId): OfflineSyncRow[] {
  return listWhere(db, userId, 'server_transcript_id IS NOT NULL AND cloud_sync_opted_out = 0')
}

/** They stay here by now, but an earlier attempt to send them may have got through. */
export function listKeptWithTraces(db: Db, userId: UserId): OfflineSyncRow[] {
  const isKept = "cloud_sync_opted_out = 1 AND state = 'synced' AND server_transcript_id IS NULL AND trashed_at IS NULL"
  return listWhere(db, userId, `${isKept} AND ${HAS_TRACE}`)
}

/** An earlier attempt to send them may have got through. */
export function listTrashedWithTraces(db: Db, userId: UserId): OfflineSyncRow[] {
  const isOnlyHere = "server_transcript_id IS NULL AND state <> 'uploading'"
  return listWhere(db, userId, `trashed_at IS NOT NULL AND ${isOnlyHere} AND ${HAS_TRACE}`)
}

export function listTrashedLocalRows(db: Db, userId: UserId): OfflineSyncRow[] {
  return listWhere(db, userId, 'trashed_at IS NOT NULL')
}

/** Like its opposite, it leaves `updated_at` alone: there and back changes nothing. */
export function markLocalRowTrashed(db: Db, userId: UserId, stagingId: StagingId, now = Date.now()): boolean {
  const sql = `
    UPDATE offline_pending_sync SET trashed_at = ? WHERE client_staging_id = ? AND user_id = ? AND trashed_at IS NULL`
  return execute(db, sql, now, stagingId, userId) > 0
}

export function clearLocalRowTrashed(db: Db, userId: UserId, stagingId: StagingId): boolean {
  const sql = 'UPDATE offline_pending_sync SET trashed_at = NULL WHERE client_staging_id = ? AND user_id = ?'
  return execute(db, sql, stagingId, userId) > 0
}

/** What is in the Trash counts as moved there now; or only what a clock that was ahead has put there later than that. */
export function restartTrashTimes(
  db: Db,
  userId: UserId,
  { now, onlyLater }: { now: number; onlyLater: boolean },
): void {
  const isWrong = onlyLater ? 'trashed_at > @now' : 'trashed_at IS NOT NULL'
  const sql = `UPDATE offline_pending_sync SET trashed_at = @now WHERE user_id = @userId AND ${isWrong}`
  execute(db, sql, { now, userId })
}

export function backfillStagingAudioPath(db: Db, userId: UserId, stagingId: StagingId, path: string): boolean {
  return changeRecording(db, userId, stagingId, { staging_audio_path: path }, 'staging_audio_path IS NULL')
}

export function setStagingMediaPathForScreenVideo(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
  { fromPath, toPath }: { fromPath: string; toPath: string },
): boolean {
  const guard = "staging_audio_path = ? AND server_transcript_id IS NULL AND state <> 'uploading'"
  return changeRecording(db, userId, stagingId, { staging_audio_path: toPath }, guard, fromPath)
}

export function setTrimmedDuration(db: Db, userId: UserId, stagingId: StagingId, seconds: number): boolean {
  if (!Number.isFinite(seconds) || seconds <= 0) return false
  const guard = "cloud_sync_opted_out = 1 AND server_transcript_id IS NULL AND state = 'synced'"
  return changeRecording(db, userId, stagingId, { duration_seconds: seconds }, guard)
}

/** A recording is dated by its end, which of one that was recovered lies before the row. */
export function setRecordingEnd(db: Db, userId: UserId, stagingId: StagingId, endedAt: number): boolean {
  const guard = 'created_at > ? AND server_transcript_id IS NULL'
  return changeRecording(db, userId, stagingId, { created_at: endedAt }, guard, endedAt)
}

/** A recording that was recovered came as a file, and is listed as what it was recorded as. */
export function setSurface(db: Db, userId: UserId, stagingId: StagingId, surface: string): boolean {
  return changeRecording(db, userId, stagingId, { surface }, 'server_transcript_id IS NULL')
}

export function setTranslatedTo(db: Db, userId: UserId, stagingId: StagingId, language: string | null): boolean {
  return changeRecording(db, userId, stagingId, { translated_to: language }, 'true')
}

export function deleteSyncRow(db: Db, id: string): void {
  const stagingId = selectValue<StagingId>(db, 'SELECT client_staging_id FROM offline_pending_sync WHERE id = ?', id)
  if (!stagingId) return
  execute(db, 'DELETE FROM offline_pending_sync WHERE id = ?', id)
  try {
    dropEmptyLocalStagingSession(db, stagingId)
  } catch (error) {
    log.warn(`local-staging session cleanup failed for ${stagingId}`, error)
  }
}

/** For the writers of this table only. Returns whether the row was the user's and passed the guard. */
export function changeRecording(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
  changes: Columns,
  guard: string,
  ...values: unknown[]
): boolean {
  const where = `client_staging_id = ? AND user_id = ? AND ${guard}`
  return updateRows(db, 'offline_pending_sync', changes, where, stagingId, userId, ...values) > 0
}

function listWhere(db: Db, userId: UserId, condition: string): OfflineSyncRow[] {
  const sql = `SELECT * FROM offline_pending_sync WHERE user_id = ? AND ${condition} ORDER BY created_at, rowid`
  return selectAll(db, sql, userId)
}

/** The writers of a recording's way to the cloud. Those of the upload take the id of a row that was listed for its owner. */

import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { NETWORK_UNREACHABLE } from '@shared/failure-texts'
import type { StagingId, UserId } from '@shared/ids'
import { updateRows } from '../rows'
import { type Db, execute, selectAll } from '../statements'
import { changeRecording, getSyncRowByStagingId } from './pending-sync'

const NETWORK_SIGNATURE =
  /fetch failed|failed to fetch|enotfound|econnrefused|econnreset|eai_again|etimedout|network|getaddrinfo/i
const COUNT_RETRY = 'retry_count = retry_count + 1'

const ORPHANED_UPLOADING_RESET_MARKER = 'ORPHANED_UPLOADING_RESET'
export const ORPHANED_UPLOADING_BUDGET_EXHAUSTED_MARKER = 'ORPHANED_UPLOADING_BUDGET_EXHAUSTED'

/** In place of an error: something may have reached the cloud, and is taken back if it is not to stay there. */
export const INTERRUPTED = 'INTERRUPTED'

export function markReadyForSync(db: Db, userId: UserId, stagingId: StagingId): boolean {
  return changeRecording(db, userId, stagingId, { state: 'pending' }, "state = 'enriching'")
}

/**
 * Releases the recordings, of all users, whose follow-up work an earlier run has not finished, and returns them. No time is
 * compared: the clock may have been set back since.
 */
export function sweepStuckEnrichingRows(db: Db): OfflineSyncRow[] {
  const isStuck = "state = 'enriching'"
  const rows = selectAll<OfflineSyncRow>(db, `SELECT * FROM offline_pending_sync WHERE ${isStuck}`)
  if (rows.length > 0) updateRows(db, 'offline_pending_sync', { state: 'pending' }, isStuck)
  return rows
}

/** Also a recording that was settled as kept here: it is unfinished again. */
export function parkRowForRetranscribe(db: Db, userId: UserId, stagingId: StagingId) {
  const previousState = getSyncRowByStagingId(db, userId, stagingId)?.state ?? null
  const changes = { state: 'enriching', retry_count: 0, error_text: null }
  const isSettledHere = "state = 'synced' AND cloud_sync_opted_out = 1 AND server_transcript_id IS NULL"
  const guard = `(state IN ('pending', 'failed') OR (${isSettledHere}))`
  return { parked: changeRecording(db, userId, stagingId, changes, guard), previousState }
}

export function markUploading(db: Db, id: string): boolean {
  return set(db, "state = 'uploading'", { id }, "state IN ('pending', 'failed')")
}

/**
 * Without cloud ids it settles a recording that stays on this computer. Failed tries at the words don't delay the sound that
 * follows them.
 */
export function markSynced(db: Db, id: string, transcriptId: string | null, mediaId: string | null): void {
  const changes = `
    state = 'synced', server_transcript_id = @transcriptId, server_media_id = @mediaId, error_text = NULL,
    retry_count = iif(server_transcript_id IS NULL, 0, retry_count)`
  set(db, changes, { id, transcriptId, mediaId })
}

/** An attempt that was given up before it could succeed or fail: nothing is counted. `trace` tells if it may have sent something. */
export function releaseUploadingRow(db: Db, id: string, trace: typeof INTERRUPTED | null): boolean {
  return set(db, "state = 'pending', error_text = coalesce(error_text, @trace)", { id, trace }, "state = 'uploading'")
}

/** Nothing is sent of a recording that stays here. An error stays with the row: it tells that something may have been. */
export function settleKeptRow(db: Db, id: string): void {
  set(db, "state = 'synced'", { id })
}

/** A recording whose row was lost may have been in the cloud already. */
export const RESTORED = 'RESTORED'

export function markRestored(db: Db, id: string): void {
  set(db, 'error_text = @error', { id, error: RESTORED })
}

/** The cloud has nothing of it, or only in the Trash. It can be sent as if for the first time. */
export function clearTraces(db: Db, id: string): void {
  const changes = `
    state = iif(state = 'failed', 'pending', state), retry_count = 0, error_text = NULL, audio_media_id = NULL`
  set(db, changes, { id })
}

/**
 * The words of a recording that had failed reached the cloud after all. Another run sends what is missing of it, or tells
 * the cloud that the person has made it private meanwhile. One that was trashed meanwhile keeps its trace, by which the
 * copy is moved to the cloud's Trash, too.
 */
export function markWordsArrived(db: Db, id: string, sent: { transcriptId: string; mediaId: string }): boolean {
  const changes = `
    state = 'pending', retry_count = 0, error_text = NULL,
    server_transcript_id = @transcriptId, server_media_id = nullif(@mediaId, '')`
  return set(db, changes, { id, ...sent }, 'server_transcript_id IS NULL AND trashed_at IS NULL')
}

export function markFailed(db: Db, id: string, error: string): void {
  set(db, "state = 'failed', error_text = @error", { id, error })
}

export function markPendingRetry(db: Db, id: string, error: string): void {
  set(db, `state = 'pending', ${COUNT_RETRY}, error_text = @error`, { id, error })
}

/** Being offline uses up no retry. */
export function markNetworkUnreachableRetry(db: Db, id: string, error: string): void {
  set(db, "state = 'pending', error_text = @error", { id, error: `${NETWORK_UNREACHABLE}: ${error}` })
}

/** A re-drive sends the media of a transcript that is already in the cloud, so the row is `synced`. */
export function markRedriveRetry(db: Db, id: string, error: string): void {
  set(db, `state = 'synced', media_upload_pending = 1, ${COUNT_RETRY}, error_text = @error`, { id, error })
}

export function markNetworkUnreachableRedrive(db: Db, id: string, error: string): void {
  set(db, 'error_text = @error', { id, error: `${NETWORK_UNREACHABLE}: ${error}` })
}

export function forgetTries(db: Db, id: string): void {
  set(db, 'retry_count = 0', { id })
}

export function markMediaUploadPending(db: Db, id: string): void {
  set(db, 'media_upload_pending = 1', { id })
}

export function clearMediaUploadPending(db: Db, id: string): void {
  set(db, 'media_upload_pending = 0', { id })
}

/** Null once the upload is of no use any more. */
export function persistAudioMediaId(db: Db, id: string, mediaId: string | null): void {
  set(db, 'audio_media_id = @mediaId', { id, mediaId })
}

/** Whether a row failed only because the network was down. A refusal of the service may speak of a network too. */
export function isNetworkFailureErrorText(text: string | null): boolean {
  if (!text) return false
  if (text.startsWith(NETWORK_UNREACHABLE)) return true
  return NETWORK_SIGNATURE.test(text) && /^RETRY_BUDGET_EXHAUSTED|media upload failed|media re-drive/i.test(text)
}

/** One whose words have arrived is not sent anew, which would take it out of the account's Trash: only its sound may be missing. */
export function resetNetworkFailedRowToPending(db: Db, id: string): boolean {
  const changes = `
    state = iif(server_transcript_id IS NULL, 'pending', 'synced'), retry_count = 0, error_text = @trace,
    media_upload_pending = server_transcript_id IS NOT NULL`
  return set(db, changes, { id, trace: INTERRUPTED }, "state = 'failed'")
}

export function resetOrphanedUploadingRowToPending(
  db: Db,
  id: string,
  error = ORPHANED_UPLOADING_RESET_MARKER,
): boolean {
  return set(db, `state = 'pending', ${COUNT_RETRY}, error_text = @error`, { id, error }, "state = 'uploading'")
}

function set(db: Db, changes: string, values: { id: string } & Record<string, unknown>, guard = 'true'): boolean {
  const sql = `UPDATE offline_pending_sync SET ${changes}, updated_at = @now WHERE id = @id AND ${guard}`
  return execute(db, sql, { ...values, now: Date.now() }) > 0
}

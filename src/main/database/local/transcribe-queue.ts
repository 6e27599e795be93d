/** The files that wait for their transcription on this computer, and those that had it. Only their queue writes here. */
import type { OfflineQueueSourcePanel, QueueJobStatus } from '@bridge/namespaces/offline/hub'
import { CUT_SHORT } from '@shared/failure-texts'
import type { StagingId, UserId } from '@shared/ids'
import { insertRow } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, selectValues, transaction } from '../statements'

export interface TranscribeJobRow {
  job_id: string
  user_id: UserId
  audio_path: string
  opts: string
  status: QueueJobStatus
  enqueued_at: number
  started_at: number | null
  completed_at: number | null
  error_message: string | null
  source_panel: OfflineQueueSourcePanel
  display_name: string | null
  client_staging_id: StagingId | null
}

export type NewTranscribeJob = Pick<
  TranscribeJobRow,
  'job_id' | 'user_id' | 'audio_path' | 'opts' | 'source_panel' | 'display_name'
>

export type EndedStatus = Exclude<QueueJobStatus, 'queued' | 'running'>

const TABLE = 'offline_transcribe_queue'
const IS_OPEN = "status IN ('queued', 'running')"
const QUEUE_ORDER = 'ORDER BY enqueued_at, rowid'

export function insertTranscribeJob(db: Db, job: NewTranscribeJob): void {
  insertRow(db, TABLE, { ...job, status: 'queued', enqueued_at: Date.now() })
}

export function getTranscribeJob(db: Db, userId: UserId, jobId: string): TranscribeJobRow | null {
  return selectRow(db, `SELECT * FROM ${TABLE} WHERE job_id = ? AND user_id = ?`, jobId, userId)
}

/** The newest, should several jobs have made this recording. */
export function findTranscribeJobOfRecording(db: Db, userId: UserId, stagingId: StagingId): TranscribeJobRow | null {
  const sql = `SELECT * FROM ${TABLE} WHERE client_staging_id = ? AND user_id = ? ORDER BY enqueued_at DESC`
  return selectRow(db, sql, stagingId, userId)
}

/** Marks the oldest waiting job of any user as running, and returns it. */
export function claimNextTranscribeJob(db: Db): TranscribeJobRow | null {
  const oldest = `SELECT job_id FROM ${TABLE} WHERE status = 'queued' ${QUEUE_ORDER} LIMIT 1`
  const claim = `UPDATE ${TABLE} SET status = 'running', started_at = ? WHERE job_id = (${oldest}) RETURNING *`
  return transaction(db, () => selectRow(db, claim, Date.now()))
}

/** A job that has ended never changes again. It keeps no words: a live preview is dropped from its options. */
export function setJobStatus(db: Db, jobId: string, status: EndedStatus, errorMessage: string | null = null): void {
  const sql = `
    UPDATE ${TABLE} SET status = ?, completed_at = ?, error_message = ?,
      opts = iif(json_valid(opts), json_remove(opts, '$.liveTranscript'), opts)
    WHERE job_id = ? AND ${IS_OPEN}`
  execute(db, sql, status, Date.now(), errorMessage, jobId)
}

/** The running job, then the waiting ones in their order. */
export function listOpenTranscribeJobs(db: Db, userId: UserId): TranscribeJobRow[] {
  return selectAll(db, `SELECT * FROM ${TABLE} WHERE user_id = ? AND ${IS_OPEN} ${QUEUE_ORDER}`, userId)
}

export function listEndedTranscribeJobs(db: Db, userId: UserId, limit: number): TranscribeJobRow[] {
  const sql = `SELECT * FROM ${TABLE} WHERE user_id = ? AND NOT ${IS_OPEN} ORDER BY completed_at DESC, rowid DESC LIMIT ?`
  return selectAll(db, sql, userId, limit)
}

/** Of all users, newest first. */
export function listTranscribeJobsByStatus(db: Db, statuses: readonly QueueJobStatus[]): TranscribeJobRow[] {
  const sql = `
    SELECT * FROM ${TABLE} WHERE status IN (SELECT value FROM json_each(?)) ORDER BY enqueued_at DESC, rowid DESC`
  return selectAll(db, sql, JSON.stringify(statuses))
}

export function recordStagingIdOnJob(db: Db, jobId: string, stagingId: StagingId): void {
  execute(db, `UPDATE ${TABLE} SET client_staging_id = ? WHERE job_id = ?`, stagingId, jobId)
}

/** For a job that another try takes the place of, or that the person took off the list. Returns false if it is not failed. */
export function deleteFailedTranscribeJob(db: Db, userId: UserId, jobId: string): boolean {
  const sql = `DELETE FROM ${TABLE} WHERE job_id = ? AND user_id = ? AND status = 'failed'`
  return execute(db, sql, jobId, userId) > 0
}

/** Until `markJobStored`, the next start finishes storing the job's recording. `sourceVersion` identifies its file. */
export function markJobStoring(db: Db, jobId: string, stagingId: StagingId, sourceVersion: string): void {
  transaction(db, () => {
    // An earlier try at the same file that wrote nothing has nothing to finish.
    execute(db, `UPDATE ${TABLE} SET opts = json_remove(opts, '$.storing') WHERE client_staging_id = ?`, stagingId)
    recordStagingIdOnJob(db, jobId, stagingId)
    execute(db, `UPDATE ${TABLE} SET opts = json_set(opts, '$.storing', ?) WHERE job_id = ?`, sourceVersion, jobId)
  })
}

export function markJobStored(db: Db, jobId: string): void {
  execute(db, `UPDATE ${TABLE} SET opts = json_remove(opts, '$.storing') WHERE job_id = ?`, jobId)
}

export type StoringJobRow = TranscribeJobRow & { client_staging_id: StagingId; sourceVersion: string }

/** Of all users, whatever their status. */
export function listStoringJobs(db: Db): StoringJobRow[] {
  const sql = `
    SELECT *, iif(json_valid(opts), json_extract(opts, '$.storing'), NULL) AS sourceVersion
    FROM ${TABLE} WHERE sourceVersion IS NOT NULL ${QUEUE_ORDER}`
  return selectAll(db, sql)
}

/** The recording that one of the user's transcription jobs made, once it has made one. */
export function getStagingIdForJob(db: Db, userId: UserId, jobId: string): StagingId | null {
  return selectValue(db, `SELECT client_staging_id FROM ${TABLE} WHERE job_id = ? AND user_id = ?`, jobId, userId)
}

export function hasSavedRecording(db: Db, jobId: string): boolean {
  const sql = `SELECT 1 FROM ${TABLE} JOIN offline_pending_sync USING (client_staging_id) WHERE job_id = ?`
  return selectValue(db, sql, jobId) === 1
}

/** Ends the jobs that an earlier process left running: completed if their recording was saved. Returns how many. */
export function recoverOrphanedRunningRows(db: Db): number {
  const orphans = selectValues<string>(db, `SELECT job_id FROM ${TABLE} WHERE status = 'running'`)
  for (const jobId of orphans) {
    if (hasSavedRecording(db, jobId)) setJobStatus(db, jobId, 'completed')
    else setJobStatus(db, jobId, 'failed', CUT_SHORT)
  }
  return orphans.length
}

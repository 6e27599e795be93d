/** The changes that wait to be made to transcripts, and those that were. Only their queue writes here. */
import type { PostProcessingStatus } from '@bridge/namespaces/post-processing'
import type { UserId } from '@shared/ids'
import { insertRow, updateRows } from '../rows'
import { type Db, execute, selectAll, selectRow, transaction } from '../statements'

export interface PostProcessingRow {
  id: string
  transcript_id: string
  user_id: UserId
  toggles_json: string
  target_language: string | null
  display_name: string | null
  source_text: string | null
  status: PostProcessingStatus
  progress_pct: number
  error_message: string | null
  retry_count: number
  created_at: number
  updated_at: number
  started_at: number | null
  completed_at: number | null
}

export type NewPostProcessingRow = Pick<
  PostProcessingRow,
  'id' | 'transcript_id' | 'user_id' | 'toggles_json' | 'target_language' | 'display_name' | 'source_text'
>

export type EndedStatus = Exclude<PostProcessingStatus, 'pending' | 'running'>

const TABLE = 'post_processing_queue'
const IS_OPEN = "status IN ('pending', 'running')"
const QUEUE_ORDER = 'ORDER BY created_at, rowid'

export function insertPostProcessingJob(db: Db, job: NewPostProcessingRow): PostProcessingRow | null {
  const now = Date.now()
  insertRow(db, TABLE, { ...job, status: 'pending', created_at: now, updated_at: now })
  return getPostProcessingJob(db, job.id)
}

export function getPostProcessingJob(db: Db, id: string): PostProcessingRow | null {
  return selectRow(db, `SELECT * FROM ${TABLE} WHERE id = ?`, id)
}

/** The open jobs and the last ones that ended, in the order in which they were queued. */
export function listPostProcessingJobs(db: Db, userId: UserId, endedLimit: number): PostProcessingRow[] {
  const lastEnded = `
    SELECT id FROM ${TABLE} WHERE user_id = @userId AND NOT ${IS_OPEN}
    ORDER BY completed_at DESC, rowid DESC LIMIT @endedLimit`
  const sql = `SELECT * FROM ${TABLE} WHERE user_id = @userId AND (${IS_OPEN} OR id IN (${lastEnded})) ${QUEUE_ORDER}`
  return selectAll(db, sql, { userId, endedLimit })
}

/** Marks the oldest waiting job of any user as running, and returns it. */
export function claimNextPostProcessingJob(db: Db): PostProcessingRow | null {
  const oldest = `SELECT id FROM ${TABLE} WHERE status = 'pending' ${QUEUE_ORDER} LIMIT 1`
  const sql = `
    UPDATE ${TABLE} SET status = 'running', started_at = @now, updated_at = @now WHERE id = (${oldest}) RETURNING *`
  return transaction(db, () => selectRow(db, sql, { now: Date.now() }))
}

export function setPostProcessingProgress(db: Db, id: string, percent: number): void {
  updateRows(db, TABLE, { progress_pct: percent }, "id = ? AND status = 'running'", id)
}

/** Returns whether the job was still open. Only a failed job, which can be tried again, keeps its text. */
export function endPostProcessingJob(
  db: Db,
  id: string,
  status: EndedStatus,
  errorMessage: string | null = null,
): boolean {
  const changes = {
    status,
    error_message: errorMessage,
    completed_at: Date.now(),
    ...(status !== 'failed' && { source_text: '' }),
    ...(status === 'completed' && { progress_pct: 100 }),
  }
  return updateRows(db, TABLE, changes, `id = ? AND ${IS_OPEN}`, id) > 0
}

/** Puts a job back among the waiting ones, from one status only. */
export function requeuePostProcessingJob(db: Db, id: string, from: 'running' | 'failed', retryCount?: number): boolean {
  const changes = {
    status: 'pending',
    progress_pct: 0,
    error_message: null,
    started_at: null,
    completed_at: null,
    ...(retryCount !== undefined && { retry_count: retryCount }),
  }
  return updateRows(db, TABLE, changes, 'id = ? AND status = ?', id, from) > 0
}

/** Fails the jobs that an earlier process left running, and returns how many there were. */
export function failInterruptedPostProcessingJobs(db: Db, errorMessage: string): number {
  const changes = { status: 'failed', error_message: errorMessage, completed_at: Date.now() }
  return updateRows(db, TABLE, changes, "status = 'running'")
}

export function deletePostProcessingJobsEndedBefore(db: Db, time: number): number {
  return execute(db, `DELETE FROM ${TABLE} WHERE NOT ${IS_OPEN} AND completed_at < ?`, time)
}

import type { StagingId, UserId } from '@shared/ids'
import { type Db, selectValue } from '../statements'

/** The recording that one of the user's transcription jobs made, once it has made one. */
export function getStagingIdForJob(db: Db, userId: UserId, jobId: string): StagingId | null {
  const sql = 'SELECT client_staging_id FROM offline_transcribe_queue WHERE job_id = ? AND user_id = ?'
  return selectValue(db, sql, jobId, userId)
}

import type { StagingId, UserId } from '@shared/ids'
import { localIdsOf } from '@shared/recordings/ids'
import { HOUR, type Milliseconds } from '@shared/time/durations'
import { type Db, selectValue } from '../statements'

/** A save that a page has given up says nothing more. */
const SAVE_PATIENCE_MS = HOUR

/** Whether a meeting's save or a change that was asked for is still going to write to this recording. */
export function hasOpenWork(db: Db, userId: UserId, stagingId: StagingId): boolean {
  const isIts = 'transcript_id IN (SELECT value FROM json_each(@ids))'
  // A save learns the recording's id last, and names its live session from the start.
  const sql = `
    SELECT EXISTS (
      SELECT 1 FROM post_processing_queue WHERE user_id = @userId AND ${isIts} AND status IN ('pending', 'running')
    ) OR EXISTS (
      SELECT 1 FROM meeting_save_queue
      WHERE user_id = @userId AND (${isIts} OR instr(offline_json, @stagingId))
        AND status NOT IN ('complete', 'failed') AND updated_at > @since
    )`
  const ids = JSON.stringify([stagingId, ...localIdsOf(stagingId)])
  const values = { userId, stagingId, ids, since: Date.now() - SAVE_PATIENCE_MS }
  return selectValue(db, sql, values) === 1
}

/** Whether a transcription or the language model works or waits. What has not moved `since` then never will. */
export function hasQueuedLocalWork(db: Db, since: Milliseconds): boolean {
  const sql = `
    SELECT EXISTS (
      SELECT 1 FROM offline_llm_queue WHERE state IN ('pending', 'in_flight') AND updated_at >= @since
    ) OR EXISTS (
      SELECT 1 FROM offline_transcribe_queue WHERE status IN ('queued', 'running') AND enqueued_at >= @since
    )`
  return selectValue(db, sql, { since }) === 1
}

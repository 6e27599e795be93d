import { type JobSyncOutcome, offlineSync } from '@bridge/namespaces/offline/sync'
import { isCloudReachable, onReachabilityChanged } from '@main/cloud/reachability'
import { getStagingIdForJob } from '@main/database/local/transcribe-queue'
import { answerOr, ownAnswerOr } from '@main/database/replies'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId, listPending } from '@main/database/sync/pending-sync'
import { onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { serve } from '@main/serve'
import { getCurrentUserId, onUserChanged } from '@main/session'
import { broadcastSyncQueueState, getSyncQueueSnapshot } from './queue-snapshot'

export function serveSync(): void {
  serve(offlineSync, {
    getState: () =>
      answerOr({ online: false, pendingCount: 0 }, offlineSync.getState, (db) => {
        const userId = getCurrentUserId()
        return { online: isCloudReachable(), pendingCount: userId ? listPending(db, userId).length : 0 }
      }),
    getQueueState: getSyncQueueSnapshot,
    getJobOutcome: (_, jobId) =>
      ownAnswerOr({ known: false }, offlineSync.getJobOutcome, (db, userId) => outcomeOfJob(db, userId, jobId)),
  })
  onReachabilityChanged(broadcastSyncQueueState)
  onLocalRecordingsChanged(broadcastSyncQueueState)
  onUserChanged(broadcastSyncQueueState)
}

function outcomeOfJob(db: Db, userId: string, jobId: string): JobSyncOutcome {
  const stagingId = getStagingIdForJob(db, userId, jobId)
  const row = stagingId && getSyncRowByStagingId(db, userId, stagingId)
  if (!row) return { known: false }
  return {
    known: true,
    state: row.state,
    errorText: row.error_text,
    retryCount: row.retry_count,
    cloudSyncOptedOut: row.cloud_sync_opted_out === 1,
  }
}

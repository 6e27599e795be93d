import { type JobSyncOutcome, offlineSync } from '@bridge/namespaces/offline/sync'
import { id } from '@bridge/schemas/common'
import { isCloudReachable, onReachabilityChanged } from '@main/cloud/reachability'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { getStagingIdForJob } from '@main/database/local/transcribe-queue'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId, isCloudBound, listPending } from '@main/database/sync/pending-sync'
import { combineStops, type Stop } from '@main/lifecycle'
import { onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId, onUserChanged } from '@main/session'
import type { UserId } from '@shared/ids'
import { registerOfflinePass3IPC } from './outbound/serve-changes'
import { broadcastSyncQueueState, getSyncQueueSnapshot } from './queue-snapshot'
import { serveSyncScope } from './serve-sync-scope'
import { serveUploadQueue } from './serve-upload-queue'

export function startSync(): Stop {
  serve(offlineSync, {
    getState: valueOr({ online: false, pendingCount: 0 }, () => {
      const db = getDatabase()
      const userId = getCurrentUserId()
      const pending = userId ? listPending(db, userId).filter(isCloudBound) : []
      return { online: isCloudReachable(), pendingCount: pending.length }
    }),
    getQueueState: getSyncQueueSnapshot,
    getJobOutcome: { args: [id], run: valueOr({ known: false }, forUser(outcomeOfJob)) },
  })
  serveSyncScope()
  registerOfflinePass3IPC()
  serveUploadQueue()
  return combineStops(
    onReachabilityChanged(broadcastSyncQueueState),
    onLocalRecordingsChanged(broadcastSyncQueueState),
    onUserChanged(broadcastSyncQueueState),
  )
}

function outcomeOfJob(db: Db, userId: UserId, jobId: string): JobSyncOutcome {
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

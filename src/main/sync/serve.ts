import { type JobSyncOutcome, offlineSync } from '@bridge/namespaces/offline/sync'
import { syncScope } from '@bridge/namespaces/sync-scope'
import { uploadQueue } from '@bridge/namespaces/upload-queue'
import { id } from '@bridge/schemas/common'
import * as scopeSchemas from '@bridge/schemas/sync-scope'
import { changes, newRow } from '@bridge/schemas/upload-queue'
import { isCloudReachable, onReachabilityChanged } from '@main/cloud/reachability'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { getStagingIdForJob } from '@main/database/local/transcribe-queue'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId, isCloudBound, listPending } from '@main/database/sync/pending-sync'
import {
  clearCompletedUploads,
  enqueueUpload,
  getAllUploads,
  removeUploadItem,
  updateUploadItem,
} from '@main/database/uploads/upload-queue'
import { combineStops, type Stop } from '@main/lifecycle'
import { onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId, onUserChanged } from '@main/session'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { changeLevels, listPendingFlips } from './outbound/change-level'
import { serveChanges } from './outbound/serve-changes'
import { broadcastSyncQueueState, getSyncQueueSnapshot } from './queue-snapshot'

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
  serveChanges()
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
    isTrashed: row.trashed_at !== null,
  }
}

function serveSyncScope(): void {
  serve(syncScope, {
    flip: {
      args: [scopeSchemas.flip],
      run: okReply(
        forUser((db, userId, flip) => {
          const { jobIds, localFlipped, missing } = changeLevels(db, userId, [flip])
          if (missing > 0) throw new AppError('NOT_FOUND', 'There is no such recording.')
          return { queueRowId: jobIds[0] ?? null, localFlipped: localFlipped > 0 }
        }),
        'WRITE_FAILED',
      ),
    },
    flipBulk: {
      args: [scopeSchemas.flips],
      run: okReply(
        forUser((db, userId, { flips }) => {
          const { jobIds, localFlipped } = changeLevels(db, userId, flips)
          return { localFlipped, enqueued: jobIds.length }
        }),
        'WRITE_FAILED',
      ),
    },
    listPending: okReply(
      forUser((db, userId) => ({ rows: listPendingFlips(db, userId) })),
      'READ_FAILED',
    ),
  })
}

function serveUploadQueue(): void {
  serve(uploadQueue, {
    getAll: valueOr([], forUser(getAllUploads)),
    enqueue: { args: [newRow], run: forUser(enqueueUpload) },
    update: { args: [id, changes], run: forUser(updateUploadItem) },
    remove: { args: [id], run: forUser(removeUploadItem) },
    clearCompleted: forUser(clearCompletedUploads),
  })
}

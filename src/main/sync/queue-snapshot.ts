/** How the signed-in user's recordings stand on their way to the cloud, for the sync indicator. */

import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { offlineSync, type SyncQueueSnapshot } from '@bridge/namespaces/offline/sync'
import { runInBackground } from '@main/background'
import { isCloudReachable } from '@main/cloud/reachability'
import { getDatabase, isDatabaseClosed } from '@main/database/connection'
import type { Db } from '@main/database/statements'
import { getBulkSnapshot } from '@main/database/sync/bulk-cloud-sync'
import { isCloudBound, listUnsettled } from '@main/database/sync/pending-sync'
import type { Stop } from '@main/lifecycle'
import { getCurrentUserId } from '@main/session'
import { broadcast } from '@main/window/push'
import { createLogger } from '@node/log'
import type { UserId } from '@shared/ids'
import { throttle } from '@shared/time/throttle'
import type { CloudSyncTransfers } from './transfers/transfers'

const log = createLogger('Sync')

let transfers: Pick<CloudSyncTransfers, 'list'> | null = null

/** From now on the snapshot lists these. Returns the function that ends it. */
export function showTransfers(shown: Pick<CloudSyncTransfers, 'list'>): Stop {
  transfers = shown
  return () => {
    if (transfers === shown) transfers = null
  }
}

export function getSyncQueueSnapshot(): SyncQueueSnapshot {
  try {
    const db = getDatabase()
    const userId = getCurrentUserId()
    return {
      ...computeSyncQueueSnapshot(db, userId, isCloudReachable()),
      transfers: userId ? transfers?.list(userId) : [],
      bulk: userId && getBulkSnapshot(db, userId),
    }
  } catch (error) {
    log.error('the queue could not be read:', error)
    return deriveSnapshot([], false)
  }
}

/** Pages draw each of them, and a run that sends many recordings changes rows all the time. */
const BROADCAST_INTERVAL_MS = 100

/** To be called after every change of a pending-sync row. Never throws. */
export const broadcastSyncQueueState = throttle(
  () =>
    runInBackground('[Main] broadcastSyncQueueState', () => {
      // The last change may have come just before the end, and reading would open the database again.
      if (!isDatabaseClosed()) broadcast(offlineSync.onQueueStateChange, getSyncQueueSnapshot())
    }),
  BROADCAST_INTERVAL_MS,
)

export function computeSyncQueueSnapshot(db: Db, userId: UserId | null, online: boolean): SyncQueueSnapshot {
  return deriveSnapshot(userId ? listUnsettled(db, userId) : [], online)
}

function deriveSnapshot(rows: OfflineSyncRow[], online: boolean): SyncQueueSnapshot {
  const failed = rows.filter((row) => row.state === 'failed')
  const active = rows.filter((row) => row.state !== 'failed' && isCloudBound(row))
  const uploading = active.filter((row) => row.state === 'uploading')
  return {
    status: statusOf(failed.length, active.length, online && uploading.length > 0),
    online,
    activeCount: active.length,
    failedCount: failed.length,
    localOnlyFailedCount: failed.filter((row) => !isCloudBound(row)).length,
    displayCount: failed.length || (online && uploading.length) || active.length,
    lastFailedAtMs: failed.length > 0 ? Math.max(...failed.map((row) => row.updated_at)) : null,
  }
}

function statusOf(failedCount: number, activeCount: number, isSending: boolean): SyncQueueSnapshot['status'] {
  if (failedCount > 0) return 'failed'
  if (activeCount === 0) return 'idle'
  return isSending ? 'syncing' : 'waiting'
}

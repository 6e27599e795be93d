/**
 * Sends many recordings to the cloud, one after the other. The rows are the only state: after a restart the run goes on
 * with the recording that it was at.
 */

import type { BulkSyncReceipt, CloudSyncLevel } from '@bridge/namespaces/offline/cloud-requests'
import { runInBackground } from '@main/background'
import { getDatabase, isDatabaseClosed, isDatabaseUnavailable } from '@main/database/connection'
import { getLocalTitle } from '@main/database/local/titles'
import type { Db } from '@main/database/statements'
import * as items from '@main/database/sync/bulk-cloud-sync'
import {
  getSyncRowByStagingId,
  isCloudBound,
  isTrashedSyncRow,
  listSyncRowsByStagingId,
} from '@main/database/sync/pending-sync'
import { bindForCloud } from '@main/database/sync/pending-sync-levels'
import { JobLoop } from '@main/job-loop'
import { combineStops, type Service } from '@main/lifecycle'
import { onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { getCurrentUserId, onUserChanged } from '@main/session'
import { Emitter } from '@shared/events'
import type { StagingId, UserId } from '@shared/ids'
import { nameFromFile } from '@shared/recordings/file-name'
import { broadcastSyncQueueState } from '../queue-snapshot'
import type { OfflineSyncService } from '../recordings/service'
import { findSyncStage } from '../recordings/stage'

const MAX_NAME_LENGTH = 300

type BulkSyncAction = 'pause' | 'resume' | 'cancel' | 'retry-failed' | 'clear'

const ACTIONS: Record<BulkSyncAction, (db: Db, userId: UserId) => number> = {
  pause: items.pauseBulk,
  resume: items.resumeBulk,
  cancel: items.cancelBulk,
  'retry-failed': items.retryFailedBulk,
  clear: items.clearFinishedBulk,
}

export class BulkCloudSync extends Emitter<{ changed: [] }> implements Service {
  readonly #sync: OfflineSyncService
  readonly #unsubscribe: () => void
  /** Each look has a turn of its own, so that a thousand recordings that need no sync stall nothing. */
  readonly #loop = new JobLoop('[BulkCloudSync] tick', () => this.#look())

  constructor(sync: OfflineSyncService) {
    super()
    this.#sync = sync
    this.#unsubscribe = combineStops(
      onLocalRecordingsChanged(() => this.#loop.wake()),
      onUserChanged(() => this.#loop.wake()),
      sync.on('sync-stopped', ({ userId, clientStagingId }) => this.#skipStopped(userId, clientStagingId)),
    )
  }

  afterStartUp(): void {
    this.#loop.wake()
  }

  stop(): Promise<void> {
    this.#unsubscribe()
    return this.#loop.stop()
  }

  enqueue(db: Db, userId: UserId, wanted: items.NewBulkItem[], level: CloudSyncLevel): BulkSyncReceipt {
    const receipt = { queued: 0, alreadyQueued: 0, alreadyInCloud: 0, notFound: 0 }
    const ids = wanted.map(({ clientStagingId }) => clientStagingId)
    const rows = new Map(listSyncRowsByStagingId(db, userId, ids).map((row) => [row.client_staging_id, row]))
    const openIds = items.listOpenBulkIds(db, userId)
    const taken = new Map<StagingId, items.NewBulkItem>()
    for (const { clientStagingId, name } of wanted) {
      if (taken.has(clientStagingId)) continue
      const row = rows.get(clientStagingId)
      if (!row || isTrashedSyncRow(row)) receipt.notFound++
      else if (openIds.has(clientStagingId)) receipt.alreadyQueued++
      else if (isCloudBound(row) && row.state !== 'failed') receipt.alreadyInCloud++
      else {
        taken.set(clientStagingId, { clientStagingId, name: name?.trim().slice(0, MAX_NAME_LENGTH) || null })
      }
    }
    receipt.queued = items.enqueueBulkItems(db, userId, [...taken.values()], level)
    if (receipt.queued > 0) this.#announce()
    return receipt
  }

  control(db: Db, userId: UserId, action: BulkSyncAction): number {
    const changed = ACTIONS[action](db, userId)
    this.#announce()
    return changed
  }

  #announce(): void {
    this.emit('changed')
    broadcastSyncQueueState()
    this.#loop.wake()
  }

  /** What it changes brings the next look. */
  async #look(): Promise<void> {
    const userId = getCurrentUserId()
    if (!userId || isDatabaseClosed() || isDatabaseUnavailable()) return
    const db = getDatabase()
    const running = items.getRunningItem(db, userId)
    const next = running ? null : items.getNextQueuedItem(db, userId)
    if (running) this.#settle(db, running)
    if (next) this.#begin(db, next)
  }

  /** Does nothing while the recording is still on its way: every change of its row brings another look. */
  #settle(db: Db, { user_id: userId, client_staging_id: stagingId }: items.BulkItem): void {
    const row = getSyncRowByStagingId(db, userId, stagingId)
    const finish = (...ending: Ending) => this.#finish(db, userId, stagingId, ...ending)
    if (findSyncStage(db, userId, stagingId) === 'arrived') {
      finish('done', { mediaPending: row?.media_upload_pending ? 1 : 0 })
    } else if (!row) finish('skipped', { errorText: 'The recording is no longer waiting on this computer' })
    else if (isTrashedSyncRow(row)) finish('skipped', { errorText: 'The recording was moved to Trash' })
    else if (row.state === 'failed') finish('failed', { errorText: row.error_text || 'Sync to cloud failed' })
    else if (!isCloudBound(row) && row.state !== 'enriching') {
      finish('failed', { errorText: 'The recording was set to stay on this computer' })
    }
  }

  #begin(db: Db, { user_id: userId, client_staging_id: clientStagingId, level, name }: items.BulkItem): void {
    const row = getSyncRowByStagingId(db, userId, clientStagingId)
    const finish = (...ending: Ending) => this.#finish(db, userId, clientStagingId, ...ending)
    if (findSyncStage(db, userId, clientStagingId) === 'arrived')
      finish('skipped', { errorText: 'Already in the cloud' })
    else if (!row) finish('skipped', { errorText: 'The recording is no longer on this computer' })
    else if (isTrashedSyncRow(row)) finish('skipped', { errorText: 'The recording was moved to Trash' })
    else if (!bindForCloud(db, userId, clientStagingId, level)) {
      finish('failed', { errorText: 'Could not mark the recording for cloud sync' })
    } else {
      // The list that it was ticked in may not have read its title yet.
      const shown = getLocalTitle(db, clientStagingId) ?? name ?? nameFromFile(row.source_filename)
      items.markBulkRunning(db, userId, clientStagingId, shown)
      this.#announce()
      runInBackground('[BulkCloudSync] flush', () =>
        this.#sync.sendFirst({ clientStagingId, userId, name: shown, isOfRun: true }),
      )
    }
  }

  #finish(db: Db, userId: UserId, stagingId: StagingId, ...ending: Ending): void {
    items.markBulkFinished(db, userId, stagingId, ...ending)
    this.#announce()
  }

  #skipStopped(userId: UserId, stagingId: StagingId): void {
    const ending = { errorText: 'Stopped before anything was sent' }
    if (items.markBulkFinished(getDatabase(), userId, stagingId, 'skipped', ending)) this.#announce()
  }
}

type Ending = Parameters<typeof items.markBulkFinished> extends [Db, UserId, StagingId, ...infer Rest] ? Rest : never

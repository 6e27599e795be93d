import { bulkSync, type SyncAllOutcome } from '@bridge/namespaces/offline/cloud-requests'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import * as schemas from '@bridge/schemas/cloud-requests'
import { pingHealth } from '@main/cloud/reachability'
import { forUser } from '@main/database/for-user'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { hasOpenBulkItem, listBulkItems } from '@main/database/sync/bulk-cloud-sync'
import { isCloudBound, isTrashedSyncRow, listLocalOnly } from '@main/database/sync/pending-sync'
import { combineStops, type Service } from '@main/lifecycle'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { onUserChanged } from '@main/session'
import { deferred } from '@shared/deferred'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { groupBy } from '@shared/group-by'
import type { StagingId, UserId } from '@shared/ids'
import { DEFAULT_SYNC_LEVEL, normalizeSyncLevel } from '@shared/recordings/levels'
import { type IpcFailure, refusal } from '@shared/results'
import type { OfflineSyncService } from '../recordings/service'
import { BulkCloudSync } from './bulk-cloud-sync'

export function startBulkSync({ sync }: { sync: OfflineSyncService }): Service {
  const bulk = new BulkCloudSync(sync)
  const stopServing = serve(bulkSync, {
    bulkSyncEnqueue: {
      args: [schemas.bulkSync],
      refuse: () => refusal('INVALID_INPUT', 'items and a level (text, audio or everything) are required'),
      run: okReply(
        forUser((db, userId, { items, level }) =>
          bulk.enqueue(
            db,
            userId,
            items.map(({ clientStagingId, name = null }) => ({ clientStagingId, name })),
            level,
          ),
        ),
      ),
    },
    bulkSyncControl: {
      args: [schemas.bulkSyncAction],
      refuse: () => refusal('INVALID_INPUT', 'Unknown action'),
      run: okReply(forUser((db, userId, action) => ({ changed: bulk.control(db, userId, action) }))),
    },
    syncAllLocal: okReply(forUser((db, userId) => syncAllLocal(bulk, db, userId))),
  })
  return { afterStartUp: () => bulk.afterStartUp(), stop: combineStops(stopServing, () => bulk.stop()) }
}

/** Sends all that is only here. Returns once each of them has arrived, has failed or was left out after all. */
async function syncAllLocal(
  bulk: BulkCloudSync,
  db: Db,
  userId: UserId,
): Promise<SyncAllOutcome | IpcFailure<'OFFLINE'>> {
  if (!(await pingHealth())) return refusal('OFFLINE', FAILURE_SENTENCES.downloadCloudUnreachable)
  const rows = listLocalOnly(db, userId).filter((row) => !isTrashedSyncRow(row) && row.state !== 'enriching')
  const ids = rows.map((row) => row.client_staging_id)
  const usual = normalizeSyncLevel(readSetting(db, 'offline_default_sync_level'))
  // One that has failed on its way keeps the level that was chosen for it.
  const levelOf = (row: OfflineSyncRow) => (isCloudBound(row) ? normalizeSyncLevel(row.sync_scope) : usual)
  for (const [level, group] of groupBy(rows, levelOf)) {
    const items = group.map(({ client_staging_id: clientStagingId }) => ({ clientStagingId, name: null }))
    bulk.enqueue(db, userId, items, level === 'local' ? DEFAULT_SYNC_LEVEL : level)
  }

  await untilEnded(bulk, db, userId, ids)
  const ended = listBulkItems(db, userId).filter((item) => ids.includes(item.client_staging_id))
  const failures = ended
    .filter(({ state }) => state === 'failed')
    .map(({ client_staging_id: clientStagingId, error_text }) => {
      const error = error_text ?? ''
      return { clientStagingId, code: /^([A-Z]\w+):/.exec(error)?.[1] ?? 'SYNC_FAILED', error }
    })
  const succeeded = ended.filter(({ state }) => state === 'done').length
  return { attempted: ids.length, succeeded, failed: failures.length, failures }
}

/** Or until somebody else signs in. */
async function untilEnded(bulk: BulkCloudSync, db: Db, userId: UserId, ids: StagingId[]): Promise<void> {
  // They end in this order, so a look need not begin at the first one again.
  const open = [...ids].reverse()
  const hasEnded = () => {
    for (let id = open.at(-1); id && !hasOpenBulkItem(db, userId, id); id = open.at(-1)) open.pop()
    return open.length === 0
  }
  if (hasEnded()) return
  const { promise, resolve } = deferred()
  const stop = combineStops(
    bulk.on('changed', () => hasEnded() && resolve()),
    onUserChanged(() => resolve()),
  )
  await promise.finally(stop)
}

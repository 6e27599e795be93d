import { bulkSync } from '@bridge/namespaces/offline/cloud-requests'
import * as schemas from '@bridge/schemas/cloud-requests'
import { forUser } from '@main/database/for-user'
import { combineStops, type Service } from '@main/lifecycle'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { refusal } from '@shared/results'
import type { OfflineSyncService } from '../recordings/service'
import { BulkCloudSync } from './bulk-cloud-sync'
import { syncAllLocal } from './sync-all'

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

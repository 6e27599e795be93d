import { cloudSyncSizes } from '@bridge/namespaces/offline/queue'
import { cloudCopy, type RestoredRecording } from '@bridge/namespaces/transcript'
import { id } from '@bridge/schemas/common'
import { forUser } from '@main/database/for-user'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { asStagingId } from '@shared/ids'
import { lenientArray } from '@shared/schemas'
import { restoreLocalCopyIfCloudGone } from './restore-local'
import { measureCloudSyncSize } from './sizes'

const MAX_RECORDINGS = 500

const stagingIds = lenientArray(id).transform((ids) => ids.slice(0, MAX_RECORDINGS).map(asStagingId))

const NOBODY: RestoredRecording = { outcome: 'no-user', stagingId: null }

export function serveLocalCopies(): void {
  serve(cloudCopy, {
    restoreLocalIfCloudGone: { args: [id], run: valueOr(NOBODY, forUser(restoreLocalCopyIfCloudGone)) },
  })
  serve(cloudSyncSizes, {
    cloudSyncSizes: {
      args: [stagingIds],
      run: okReply(
        forUser(async (db, userId, ids) => {
          const sizes = []
          for (const stagingId of ids) {
            const row = getSyncRowByStagingId(db, userId, stagingId)
            if (row) sizes.push(await measureCloudSyncSize(db, row))
          }
          return { sizes }
        }),
      ),
    },
  })
}

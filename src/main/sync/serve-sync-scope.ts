import { syncScope } from '@bridge/namespaces/sync-scope'
import * as schemas from '@bridge/schemas/sync-scope'
import { forUser } from '@main/database/for-user'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { AppError } from '@shared/errors'
import { changeLevels, listPendingFlips } from './outbound/change-level'

export function serveSyncScope(): void {
  serve(syncScope, {
    flip: {
      args: [schemas.flip],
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
      args: [schemas.flips],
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

import { localSearch } from '@bridge/namespaces/offline/local-search'
import { forUser } from '@main/database/for-user'
import { listLocalAndPendingSync } from '@main/database/sync/pending-sync'
import { combineStops, type Stop } from '@main/lifecycle'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { onUserChanged } from '@main/session'
import * as z from 'zod'
import { clearLocalSearchCache, searchLocalRecordings } from './search'

export function startLocalSearch({ recordings }: { recordings: Pick<LocalRecordings, 'titles'> }): Stop {
  return combineStops(
    serve(localSearch, {
      searchLocal: {
        args: [z.string().catch(''), z.number().optional().catch(undefined)],
        run: okReply(
          forUser(async (db, userId, query, limit) => {
            const rows = await recordings.titles.withNames(userId, listLocalAndPendingSync(db, userId))
            return searchLocalRecordings(rows, query, limit)
          }),
          'QUERY_FAILED',
        ),
      },
    }),
    onUserChanged(clearLocalSearchCache),
  )
}

import { localSearch } from '@bridge/namespaces/offline/local-search'
import { getCachedTranscript } from '@main/database/cache/cached-transcripts'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { listLocalAndPendingSync } from '@main/database/sync/pending-sync'
import { combineStops, type Stop } from '@main/lifecycle'
import { listArrivedRecordings } from '@main/offline/recordings/here'
import { getStagingPath } from '@main/offline/recordings/staging-file'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { onUserChanged } from '@main/session'
import type { UserId } from '@shared/ids'
import { isNonEmptyText } from '@shared/json'
import * as z from 'zod'
import { clearLocalSearchCache, type SearchedRecording, searchLocalRecordings } from './search'

export function startLocalSearch({ recordings }: { recordings: Pick<LocalRecordings, 'titles'> }): Stop {
  return combineStops(
    serve(localSearch, {
      searchLocal: {
        args: [z.string().catch(''), z.number().optional().catch(undefined)],
        run: okReply(
          forUser(async (db, userId, query, limit) => {
            const rows = await recordings.titles.withNames(userId, listLocalAndPendingSync(db, userId))
            const arriving = new Set(rows.map((row) => row.client_staging_id))
            const arrived = (await listArrived(db, userId)).filter((each) => !arriving.has(each.client_staging_id))
            const newestFirst = [...rows, ...arrived].sort((a, b) => b.created_at - a.created_at)
            return searchLocalRecordings(newestFirst, query, limit)
          }),
          'QUERY_FAILED',
        ),
      },
    }),
    onUserChanged(clearLocalSearchCache),
  )
}

/** Their words are still here, and the account's own list has only their titles. It leaves out what is in the trash. */
async function listArrived(db: Db, userId: UserId): Promise<SearchedRecording[]> {
  return (await listArrivedRecordings(db, userId)).flatMap(({ transcriptId, clientStagingId }) => {
    const listed = getCachedTranscript(db, userId, transcriptId)
    if (!listed) return []
    return {
      client_staging_id: clientStagingId,
      server_transcript_id: transcriptId,
      staging_json_path: getStagingPath(clientStagingId, '.json'),
      title: isNonEmptyText(listed.fileName) ? listed.fileName : null,
      source_filename: null,
      created_at: Date.parse(String(listed.createdAt)) || 0,
      duration_seconds: typeof listed.duration === 'number' ? listed.duration : null,
    }
  })
}

import { offlineFts } from '@bridge/namespaces/offline/fts'
import { searchTranscripts } from '@main/database/cache/transcript-search'
import { ownAnswerOr } from '@main/database/replies'
import { serve } from '@main/serve'

const MAX_HITS = 200

export function serveSearch(): void {
  serve(offlineFts, {
    searchTranscripts: (_, query, limit) => {
      if (typeof query !== 'string') return []
      const hits = typeof limit === 'number' && limit > 0 ? Math.min(Math.ceil(limit), MAX_HITS) : undefined
      return ownAnswerOr([], offlineFts.searchTranscripts, (db, userId) => searchTranscripts(db, userId, query, hits))
    },
  })
}

import type { LocalSearchHits } from '@bridge/namespaces/offline/local-search'
import { answerOf, desktop } from '@renderer/lib/desktop'
import { type TypedSearch, type TypedSearchOptions, useTypedSearch } from './use-typed-search'

/** Finds the recordings on this computer by title and by what was said. Nothing of it leaves the computer. */
export function useLocalSearch(query: string, options?: TypedSearchOptions): TypedSearch<LocalSearchHits> {
  const isBehind = (found: LocalSearchHits) => found.isBehind === true
  return useTypedSearch(['local-search'], searchLocalRecordings, query, { ...options, isBehind })
}

function searchLocalRecordings(text: string, limit: number): Promise<LocalSearchHits> {
  return answerOf(desktop.offline.queue.searchLocal(text, limit), 'Local search failed', { hits: [], total: 0 })
}

import { fetchWithAuth, READ_TIMEOUT_MS, readJson, withReadLimit } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import { queryKeys } from '@renderer/lib/query-keys'
import { SEARCH_MAX_LENGTH, type SearchReply } from '@shared/cloud/search'
import { type TypedSearch, type TypedSearchOptions, useTypedSearch } from './use-typed-search'

interface ServerSearchOptions extends TypedSearchOptions {
  /** Also the places at which the words are said. */
  includeMoments?: boolean
}

/** Finds what is in the account. The service gets the typed words alone, never a recording or an id. */
export function useServerSearch(
  query: string,
  { includeMoments = false, ...options }: ServerSearchOptions = {},
): TypedSearch<SearchReply> {
  const key = [...queryKeys.librarySearch, { includeMoments }]
  const search = (text: string, limit: number, signal: AbortSignal) =>
    searchLibrary(text, { limit, includeMoments }, signal)
  return useTypedSearch(key, search, query, options)
}

/** A longer text is searched by its beginning. */
function searchPath(text: string, { limit, includeMoments }: { limit?: number; includeMoments?: boolean }): string {
  // Half an emoji is no text that an address can hold.
  const start = text
    .trim()
    .slice(0, SEARCH_MAX_LENGTH)
    .replace(/[\ud800-\udbff]$/, '')
  return withQuery(apiPath`/search`, { q: start, limit, include: includeMoments && 'moments' })
}

async function searchLibrary(
  text: string,
  options: { limit: number; includeMoments: boolean },
  dropped: AbortSignal,
): Promise<SearchReply> {
  const read = async (signal: AbortSignal) => {
    const reply = await fetchWithAuth(searchPath(text, options), { signal: AbortSignal.any([signal, dropped]) })
    return readJson<Partial<SearchReply>>(reply)
  }
  const reply = await withReadLimit(read, READ_TIMEOUT_MS, 'The search timed out.')
  const listOf = <Item>(value: Item[] | undefined): Item[] => (Array.isArray(value) ? value : [])
  return {
    query: reply.query ?? text,
    terms: listOf(reply.terms),
    recordings: listOf(reply.recordings),
    momentsStatus: reply.momentsStatus ?? 'not_requested',
    moments: listOf(reply.moments),
    people: listOf(reply.people),
    collections: listOf(reply.collections),
  }
}

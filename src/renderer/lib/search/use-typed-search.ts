import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useSettled } from '@renderer/lib/use-settled'
import { SECOND } from '@shared/time/durations'
import { keepPreviousData, type QueryKey, useQuery } from '@tanstack/react-query'

const SEARCH_DEBOUNCE_MS = 200
export const SEARCH_MIN_CHARS = 2
const SLOW_AFTER_MS = 2 * SECOND
const BEHIND_INTERVAL_MS = SECOND

export interface TypedSearch<Found> {
  data: Found | undefined
  /** Also while the person is still typing: what is shown may belong to an earlier text. */
  pending: boolean
  /** It has been pending for longer than anybody expects. */
  slow: boolean
  failed: boolean
  searchAgain(): void
}

export interface TypedSearchOptions {
  enabled?: boolean
  limit?: number
}

interface SearchOptions<Found> extends TypedSearchOptions {
  /** There may be more by now: it searches again. */
  isBehind?(found: Found): boolean
}

/** Searches while the person types. Earlier results stay until new ones have come. `key` is the search's own in the query cache. */
export function useTypedSearch<Found>(
  key: QueryKey,
  search: (text: string, limit: number, signal: AbortSignal) => Promise<Found>,
  query: string,
  { enabled = true, limit = 5, isBehind }: SearchOptions<Found> = {},
): TypedSearch<Found> {
  const typed = query.trim()
  const settled = useSettled(typed, SEARCH_DEBOUNCE_MS) ?? ''
  const userId = getCurrentUserId()
  const isLongEnough = typed.length >= SEARCH_MIN_CHARS
  const isActive = enabled && userId !== null && settled.length >= SEARCH_MIN_CHARS
  const { data, isFetching, isError, isPlaceholderData, refetch } = useQuery({
    queryKey: [...key, userId, settled, limit],
    queryFn: ({ signal }) => search(settled, limit, signal),
    enabled: isActive,
    placeholderData: keepPreviousData,
    // A recording may have been renamed, deleted or saved since.
    staleTime: 0,
    gcTime: 90 * SECOND,
    retry: false,
    refetchOnWindowFocus: false,
    refetchInterval: ({ state: { data } }) => (data && isBehind?.(data) ? BEHIND_INTERVAL_MS : false),
  })
  const isShown = data !== undefined && !isPlaceholderData
  const pending = enabled && isLongEnough && (typed !== settled || (isActive && isFetching && !isShown))
  const hasBeenPending = useSettled(pending, SLOW_AFTER_MS)
  return {
    data: enabled && isLongEnough ? data : undefined,
    pending,
    slow: pending && hasBeenPending === true,
    failed: isActive && isError && !isFetching,
    searchAgain: () => void refetch(),
  }
}

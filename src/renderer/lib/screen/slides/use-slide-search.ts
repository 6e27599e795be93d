import type { SlideHits } from '@bridge/namespaces/screenshot-text'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useSettled } from '@renderer/lib/use-settled'
import { SECOND } from '@shared/time/durations'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { searchSlideText } from './requests'

const SEARCH_DEBOUNCE_MS = 200
const SEARCH_MIN_CHARS = 2

interface SlideSearch {
  data: SlideHits | undefined
  pending: boolean
  failed: boolean
}

/** Searches while the person types. Earlier results stay until new ones have come. */
export function useSlideSearch(query: string, { enabled = true, limit = 5 } = {}): SlideSearch {
  const typed = query.trim()
  const settled = useSettled(typed, SEARCH_DEBOUNCE_MS) ?? ''
  const userId = getCurrentUserId()
  const isActive = enabled && userId !== null && settled.length >= SEARCH_MIN_CHARS
  const { data, isFetching, isError } = useQuery({
    queryKey: ['slide-search', userId, settled, limit],
    queryFn: () => searchSlideText(settled, limit),
    enabled: isActive,
    placeholderData: keepPreviousData,
    staleTime: 45 * SECOND,
    gcTime: 90 * SECOND,
    retry: false,
    refetchOnWindowFocus: false,
  })
  return {
    data: enabled && typed.length >= SEARCH_MIN_CHARS ? data : undefined,
    pending: enabled && (typed !== settled || (isActive && isFetching)),
    failed: isActive && isError && !isFetching,
  }
}

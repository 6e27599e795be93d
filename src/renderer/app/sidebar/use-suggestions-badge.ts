import { getSuggestionsInbox } from '@renderer/lib/suggestions/requests'
import { useQuery } from '@tanstack/react-query'

/** How much waits in the suggestions inbox; 0 while that is not known. */
export function useSuggestionsBadge(): number {
  const { data } = useQuery({ queryKey: ['suggestions', 'inbox'], queryFn: getSuggestionsInbox, retry: false })
  const badge = Number(data?.badge)
  return Number.isFinite(badge) && badge > 0 ? badge : 0
}

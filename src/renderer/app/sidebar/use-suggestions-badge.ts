import { useSuggestionsInbox } from '@renderer/lib/suggestions/queries'

/** How much waits in the suggestions inbox; 0 while that is not known. */
export function useSuggestionsBadge(): number {
  return useSuggestionsInbox().data?.badge ?? 0
}

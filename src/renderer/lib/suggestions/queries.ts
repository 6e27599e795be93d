import { APIError } from '@renderer/lib/cloud/client'
import { RECORDING_LISTS, refreshEverywhere } from '@renderer/lib/library/refresh-everywhere'
import { queryKeys } from '@renderer/lib/query-keys'
import { useQuery } from '@tanstack/react-query'
import { getSuggestionsInbox } from './requests'

const SUGGESTIONS_INBOX_QUERY_KEY = ['suggestions', 'inbox']

/** Shared by the page and the number in the sidebar. */
export function useSuggestionsInbox() {
  return useQuery({ queryKey: SUGGESTIONS_INBOX_QUERY_KEY, queryFn: getSuggestionsInbox, retry: false })
}

/** What an answer can change beside the inbox. */
const RECORDING_KEYS = [
  ...RECORDING_LISTS,
  queryKeys.transcriptDetails,
  queryKeys.collectionRules,
  queryKeys.librarySearch,
]

/** Has the inbox read again, and what else the answer has changed. */
export function refreshAfterAnswer({ recordings = false, people = false } = {}): void {
  refreshEverywhere([
    SUGGESTIONS_INBOX_QUERY_KEY,
    ...(recordings ? RECORDING_KEYS : []),
    ...(people ? [queryKeys.people] : []),
  ])
}

/** The service has no inbox: there is nothing to show, and nothing to report. */
export function hasNoInbox(error: unknown): boolean {
  return error instanceof APIError && error.status === 404
}

import { isRecord } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { getUserStats } from '../cloud/account'
import { getSupportUnreadCount } from '../cloud/support'

export const USER_STATS_QUERY_KEY = ['user-stats']

const STATS_DAYS = 7

export function readLibraryCounts(stats: unknown) {
  if (!isRecord(stats) || !isRecord(stats.library)) return null
  const { library } = stats
  return {
    all: countOf(library.all),
    meetings: countOf(library.meetings),
    uploadsAndLinks: countOf(library.uploadsAndLinks),
    sharedWithMe: countOf(library.sharedWithMe),
    suggestionsWaiting: countOf(library.suggestionsWaiting),
    trash: countOf(library.trash),
  }
}

export function useLibraryCounts() {
  const stats = useQuery({ queryKey: USER_STATS_QUERY_KEY, queryFn: () => getUserStats(STATS_DAYS), retry: false })
  return readLibraryCounts(stats.data)
}

export function useSupportUnread(): number {
  const { data } = useQuery({
    queryKey: ['support-unread-count'],
    queryFn: getSupportUnreadCount,
    staleTime: 5 * MINUTE,
    refetchOnMount: false,
    retry: false,
  })
  return countOf(data)
}

function countOf(value: unknown): number {
  const count = Number(value)
  return Number.isFinite(count) && count > 0 ? count : 0
}

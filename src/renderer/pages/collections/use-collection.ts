import { badReply } from '@renderer/lib/cloud/client'
import { collectionQueryKey } from '@renderer/lib/collections/query-keys'
import { getCollection, listCollectionRules } from '@renderer/lib/collections/requests'
import { statusOf } from '@renderer/lib/errors/friendly'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import type { Collection } from '@shared/cloud/collections'
import { MINUTE } from '@shared/time/durations'
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'

const PAGE_SIZE = 100
const RULES_QUERY_KEY = ['projects', 'rules']

/** The collection, with its recordings in the account page by page. */
export function useCollectionPage(id: string) {
  return useInfiniteQuery({
    queryKey: collectionQueryKey(id),
    async queryFn({ pageParam: offset }) {
      const page = await getCollection(id, { limit: PAGE_SIZE, offset })
      if (!page.project?.id || !Array.isArray(page.recordings) || !page.pagination) throw badReply()
      return page
    },
    initialPageParam: 0,
    getNextPageParam: ({ pagination }) => (pagination.hasMore ? (pagination.nextOffset ?? undefined) : undefined),
    enabled: id !== '',
    staleTime: MINUTE,
    retry: (failures, error) => statusOf(error) !== 404 && failures < 1,
  })
}

/** The user's filing rules. */
export function useCollectionRules({ enabled = true } = {}) {
  const userId = getCurrentUserId()
  return useQuery({
    queryKey: [...RULES_QUERY_KEY, userId],
    queryFn: () => listCollectionRules(),
    enabled: enabled && userId !== null,
    staleTime: 5 * MINUTE,
    refetchOnWindowFocus: false,
    retry: 1,
  })
}

/** How many calendar series file into it. */
export function useSeriesCount({ id }: Collection): number {
  const rules = useCollectionRules().data ?? []
  return rules.filter(({ kind, projectId }) => kind === 'calendar_series' && projectId === id).length
}

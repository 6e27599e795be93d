/*
 * Reads one collection page by page, reads the user's filing rules, and ends a rule with a way
 * back. The rules are fetched once for all collections and narrowed to one on each render, so
 * several callers share a single cached list. Ending a rule and undoing that both go through one
 * helper, which reports a failure and refreshes the collections whatever the result.
 */
import { badReply } from '@renderer/lib/cloud/client'
import { refreshCollections } from '@renderer/lib/collections/queries'
import { collectionQueryKey } from '@renderer/lib/collections/query-keys'
import {
  deleteCollectionRule,
  getCollection,
  listCollectionRules,
  putCollectionRule,
} from '@renderer/lib/collections/requests'
import { statusOf } from '@renderer/lib/errors/friendly'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import type { Collection, CollectionRule } from '@shared/cloud/collections'
import { MINUTE } from '@shared/time/durations'
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { collectionsWords } from './words'

const PAGE_SIZE = 100

/** The collection, with its recordings in the account page by page. */
export function useCollectionPage(id: string) {
  return useInfiniteQuery({
    queryKey: collectionQueryKey(id),
    async queryFn({ pageParam: offset }) {
      const page = await getCollection(id, { limit: PAGE_SIZE, offset })
      // Throwing here makes a malformed reply a failed query, so pages in the cache have an id, a
      // list of recordings and their pagination.
      if (!page.project?.id || !Array.isArray(page.recordings) || !page.pagination) throw badReply()
      return page
    },
    initialPageParam: 0,
    // Undefined tells the query that there is no further page. A missing or null offset therefore
    // ends the paging even if hasMore is true.
    getNextPageParam: ({ pagination }) => (pagination.hasMore ? (pagination.nextOffset ?? undefined) : undefined),
    enabled: id !== '',
    staleTime: MINUTE,
    // Another computer may have merged or deleted it meanwhile.
    refetchOnWindowFocus: true,
    // The count is 0 at the first failure, so other errors get one more try, and a 404 gets none.
    retry: (failures, error) => statusOf(error) !== 404 && failures < 1,
  })
}

/** The user's filing rules. */
function useCollectionRules() {
  // The user's id is part of the key, so one account never reads the cached rules of another.
  // Without a user nothing is fetched.
  const userId = getCurrentUserId()
  return useQuery({
    queryKey: [...queryKeys.collectionRules, 'all', userId],
    queryFn: () => listCollectionRules(),
    enabled: userId !== null,
    staleTime: 5 * MINUTE,
    refetchOnWindowFocus: false,
    retry: 1,
  })
}

/** What files recordings into the collection by itself. */
export function useRulesOf({ id }: Collection): { seriesIds: string[]; titleRules: CollectionRule[] } {
  // While the rules are loading, or could not be read, both lists are empty.
  const own = useCollectionRules().data?.filter(({ projectId }) => projectId === id) ?? []
  return {
    seriesIds: own.flatMap(({ kind, value }) => (kind === 'calendar_series' ? value : [])),
    titleRules: own.filter(({ kind }) => kind === 'title_contains'),
  }
}

/** Ends a rule. Only this page names those that go by titles. */
export function useStopRule() {
  const { t } = useT(collectionsWords)
  // Tells by its result whether the work succeeded and never throws. The refresh stands in
  // finally, so it also runs after a failure.
  const change = async (work: () => Promise<unknown>) => {
    try {
      await work()
      return true
    } catch (error) {
      console.warn('[collection] the filing rule was not changed', error)
      notify('error', t('v2CollectionsRuleFailed'))
      return false
    } finally {
      refreshCollections()
    }
  }
  return async (rule: CollectionRule) => {
    // The helper has already reported the failure, so there is nothing to add and no Undo to
    // offer.
    if (!(await change(() => deleteCollectionRule(rule)))) return
    // Puts the same rule back through the same helper, so a failed undo is reported as well. A
    // successful one shows no further message.
    const undo = { label: t('v2CollectionsUndo'), onClick: () => void change(() => putCollectionRule(rule)) }
    notify('success', t('v2CollectionsRuleStopped', { text: rule.value }), { action: undo })
  }
}

import { desktop, isUnserved } from '@renderer/lib/desktop'
import { refreshEverywhere } from '@renderer/lib/library/refresh-everywhere'
import { writeThrough } from '@renderer/lib/library/write-through'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useSeededQuery } from '@renderer/lib/session/use-seeded-query'
import type { Collection } from '@shared/cloud/collections'
import { asUserId } from '@shared/ids'
import { isNonEmptyText, isRecord } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { addLocalMembers, type LocalMembership, listLocalMemberships, removeLocalMembers } from './memberships'
import {
  COLLECTIONS_QUERY_KEY,
  COLLECTIONS_ROOT_KEY,
  collectionsOverviewQueryKey,
  FILING_SUGGESTIONS_QUERY_KEY,
  LOCAL_MEMBERS_KEY,
  localMembershipsQueryKey,
} from './query-keys'
import { reconcileLocalCollections } from './reconcile'
import * as requests from './requests'

const FRESH_MS = 5 * MINUTE
const KEPT_MS = 15 * MINUTE
const NO_COLLECTIONS: Collection[] = []
const NO_MEMBERSHIPS: LocalMembership[] = []

/** The user's collections, with archived and trashed ones, first as this computer last knew them. */
export function useCollections({ enabled = true } = {}) {
  const { data, isLoading, isError, isFetching, refetch } = useSeededQuery<Collection[]>({
    queryKey: COLLECTIONS_QUERY_KEY,
    queryFn: fetchCollections,
    cacheRead: readKeptCollections,
    cacheWrite: keepCollections,
    isEmpty: (collections) => collections.length === 0,
    enabled,
    staleTime: FRESH_MS,
    gcTime: KEPT_MS,
    placeholderData: keepPreviousData,
  })
  return { collections: isCollectionList(data) ? data : NO_COLLECTIONS, isLoading, isError, isFetching, refetch }
}

async function fetchCollections(): Promise<Collection[]> {
  const listing = { userId: asUserId(getCurrentUserId() ?? ''), listedAt: Date.now() }
  const collections = await requests.listCollections()
  void reconcileLocalCollections(collections, queryClient, listing)
  return collections
}

/** As this computer last knew them, without a request. */
export async function readKnownCollections(): Promise<Collection[]> {
  const read = queryClient.getQueryData(COLLECTIONS_QUERY_KEY)
  return isCollectionList(read) ? read : ((await readKeptCollections()) ?? NO_COLLECTIONS)
}

async function readKeptCollections(): Promise<Collection[] | null> {
  const userId = getCurrentUserId()
  if (!userId) return null
  try {
    const kept: unknown = await desktop.cache.getProjects(userId)
    return isCollectionList(kept) && kept.length > 0 ? kept : null
  } catch (error) {
    if (!isUnserved(error)) console.warn('[useCollections] projects cache read failed:', error)
    return null
  }
}

async function keepCollections(collections: Collection[]): Promise<boolean> {
  const userId = getCurrentUserId()
  return userId !== null && writeThrough('projects', desktop.cache.setProjects(userId, collections))
}

function isCollectionList(value: unknown): value is Collection[] {
  return (
    Array.isArray(value) &&
    value.every((each) => isRecord(each) && isNonEmptyText(each.id) && isNonEmptyText(each.name))
  )
}

/** Changes of collections in the account. Each rejects when it failed, and refreshes every list that shows it. */
export function useCollectionActions() {
  return useMemo(() => {
    const refreshing =
      <Args extends unknown[], Result>(change: (...args: Args) => Promise<Result>) =>
      async (...args: Args): Promise<Result> => {
        try {
          return await change(...args)
        } finally {
          // Also after a failure: part of a large change may have been made.
          refreshCollections()
        }
      }
    return {
      createCollection: refreshing(requests.createCollection),
      updateCollection: refreshing(requests.updateCollection),
      deleteCollection: refreshing(requests.deleteCollection),
      restoreCollection: refreshing(requests.restoreProject),
      addRecordings: refreshing((id: string, mediaIds: string[]) =>
        requests.addRecordingsToCollection(id, { mediaIds }),
      ),
      removeRecordings: refreshing(requests.removeRecordingsFromCollection),
      bulkRecordings: refreshing(requests.bulkCollectionRecordings),
      mergeCollection: refreshing(requests.mergeCollection),
      acceptSuggestion: refreshing(requests.acceptFilingSuggestion),
    }
  }, [])
}

/** The collections, their pages, what files into them, the chips of the recordings and the counts beside them. */
export function refreshCollections(): void {
  refreshEverywhere([
    COLLECTIONS_ROOT_KEY,
    queryKeys.collectionRules,
    queryKeys.transcripts,
    queryKeys.transcriptDetails,
    queryKeys.userStats,
  ])
}

/** What is filed on this computer, because the cloud does not know it. */
export function useLocalMemberships({ enabled = true } = {}) {
  const userId = getCurrentUserId()
  const { data, isLoading } = useQuery({
    queryKey: localMembershipsQueryKey(userId),
    queryFn: listLocalMemberships,
    enabled: enabled && userId !== null,
    staleTime: FRESH_MS,
    refetchOnWindowFocus: false,
  })
  return { memberships: Array.isArray(data) ? data : NO_MEMBERSHIPS, isLoading }
}

/** Files recordings that are only on this computer, and takes them out. Both reject when nothing was changed. */
export function useLocalCollectionActions() {
  return useMemo(() => {
    const logged =
      <Args extends unknown[]>(name: string, change: (...args: Args) => Promise<void>) =>
      async (...args: Args): Promise<void> => {
        try {
          await change(...args)
        } catch (error) {
          console.warn('[useLocalCollections]', name, error)
          throw error
        } finally {
          refreshEverywhere([LOCAL_MEMBERS_KEY])
        }
      }
    return { add: logged('add', addLocalMembers), remove: logged('remove', removeLocalMembers) }
  }, [])
}

/** The open action items and suggested recordings of one collection. */
export function useCollectionsOverview(id: string) {
  return useQuery({
    queryKey: collectionsOverviewQueryKey(id),
    queryFn: () => requests.getCollectionsOverview(id),
    enabled: id !== '',
    staleTime: MINUTE,
  })
}

export function useFilingSuggestions() {
  return useQuery({
    queryKey: FILING_SUGGESTIONS_QUERY_KEY,
    queryFn: requests.listFilingSuggestions,
    staleTime: MINUTE,
  })
}

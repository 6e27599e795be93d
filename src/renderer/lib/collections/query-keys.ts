import { queryKeys } from '@renderer/lib/query-keys'

/** Everything about collections lies below this key, so that a change refreshes all of it at once. */
export const COLLECTIONS_ROOT_KEY = queryKeys.collections

export const COLLECTIONS_QUERY_KEY = [...COLLECTIONS_ROOT_KEY, 'list']

export const LOCAL_MEMBERS_KEY = queryKeys.localMembers

export const localMembershipsQueryKey = (userId: string | null) => [...LOCAL_MEMBERS_KEY, userId]

/** The pages of one collection. */
export const collectionQueryKey = (id: string) => [...COLLECTIONS_ROOT_KEY, 'collection', id]

export const COLLECTIONS_OVERVIEW_QUERY_KEY = [...COLLECTIONS_ROOT_KEY, 'overview']

export const collectionsOverviewQueryKey = (id: string) => [...COLLECTIONS_OVERVIEW_QUERY_KEY, id]

export const FILING_SUGGESTIONS_QUERY_KEY = [...COLLECTIONS_ROOT_KEY, 'suggestions']

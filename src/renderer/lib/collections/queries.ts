import type { Collection } from '@shared/cloud/collections'
import { useQuery } from '@tanstack/react-query'
import { listProjects } from './requests'

export const COLLECTIONS_QUERY_KEY = ['projects', 'list']

/** The person's collections; none while they are not known. */
export function useCollections(): Collection[] {
  return useQuery({ queryKey: COLLECTIONS_QUERY_KEY, queryFn: listProjects }).data?.projects ?? []
}

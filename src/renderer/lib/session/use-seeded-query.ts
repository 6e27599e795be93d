import { isUnserved } from '@renderer/lib/desktop'
import { hashKey, type QueryKey, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { getCurrentUserId } from './current-user'

interface SeededQueryOptions<Data> {
  queryKey: QueryKey
  queryFn(): Promise<Data>
  cacheRead(): Promise<Data | null>
  cacheWrite(data: Data): Promise<unknown>
  isEmpty(data: Data): boolean
}

/** A query that shows the copy on this computer at once, and keeps that copy current. It never fails for the copy. */
export function useSeededQuery<Data>(options: SeededQueryOptions<Data>) {
  const queries = useQueryClient()
  const { queryKey } = options

  const seed = useEffectEvent(async () => {
    const isWanted = () => queries.getQueryData(queryKey) === undefined
    const userId = getCurrentUserId()
    const stored = isWanted() ? await options.cacheRead().catch(warn) : null
    if (stored !== null && isWanted() && getCurrentUserId() === userId) {
      queries.setQueryData(queryKey, stored, { updatedAt: 0 })
    }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each key has a copy of its own
  useEffect(() => void seed(), [hashKey(queryKey)])

  return useQuery({
    queryKey,
    queryFn: async () => {
      const userId = getCurrentUserId()
      const data = await options.queryFn()
      keep(data, options, userId).catch(warn)
      return data
    },
  })
}

/** An answer that is empty for a moment does not wipe the copy. */
async function keep<Data>(
  data: Data,
  { cacheRead, cacheWrite, isEmpty }: SeededQueryOptions<Data>,
  userId: string | null,
) {
  const stored = isEmpty(data) ? await cacheRead() : null
  const wouldWipe = stored !== null && !isEmpty(stored)
  if (!wouldWipe && getCurrentUserId() === userId) await cacheWrite(data)
}

function warn(error: unknown): null {
  if (!isUnserved(error)) console.warn('[useSeededQuery] the copy on this computer failed:', error)
  return null
}

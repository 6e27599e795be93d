import { isUnserved } from '@renderer/lib/desktop'
import { hashKey, replaceEqualDeep, type UseQueryOptions, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { getCurrentUserId } from './current-user'

interface LocalCopy<Data> {
  cacheRead(): Promise<Data | null>
  /** Returns whether it worked. */
  cacheWrite(data: Data): Promise<boolean>
  /** Without it, every result is written. */
  isEmpty?(data: Data): boolean
}

interface SeededQueryOptions<Data, Selected>
  extends LocalCopy<Data>,
    Omit<UseQueryOptions<Data, Error, Selected>, 'queryFn' | 'enabled'> {
  queryFn(): Promise<Data>
  /** A disabled query neither fetches nor reads the copy. */
  enabled?: boolean
}

/** A query that shows the copy on this computer at once, and keeps that copy current. Failures of the copy are logged. */
export function useSeededQuery<Data extends object, Selected = Data>(options: SeededQueryOptions<Data, Selected>) {
  const queries = useQueryClient()
  const { queryFn, cacheRead, cacheWrite, isEmpty, ...queryOptions } = options
  const { queryKey, enabled } = queryOptions

  const seed = useEffectEvent(async () => {
    const hasData = () => queries.getQueryData(queryKey) !== undefined
    if (enabled === false || hasData()) return
    const userId = getCurrentUserId()
    const stored = await cacheRead().catch(warn)
    if (stored !== null && !hasData() && getCurrentUserId() === userId) {
      queries.setQueryData(queryKey, stored, { updatedAt: 0 })
    }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each key has a copy of its own
  useEffect(() => void seed(), [hashKey(queryKey), enabled])

  return useQuery({
    ...queryOptions,
    // Done below, and comparing a long list takes a while.
    structuralSharing: false,
    queryFn: async () => {
      const userId = getCurrentUserId()
      const read = {}
      latestReads.set(hashKey(queryKey), read)
      const result = await queryFn()
      // What has not changed stays the same object, and the copy has it.
      const data = replaceEqualDeep(queries.getQueryData<Data>(queryKey), result) as Data
      // The answer to an earlier read may come last. It is not shown, and must not be kept either.
      const isLatest = latestReads.get(hashKey(queryKey)) === read
      if (isLatest && !writtenCopies.has(data)) updateCopy(data, { cacheRead, cacheWrite, isEmpty }, userId).catch(warn)
      return data
    },
  })
}

const writtenCopies = new WeakSet<object>()
/** By the hash of its key, the read of each list that began last. */
const latestReads = new Map<string, object>()

/** An empty result may be temporary, so it never replaces a copy that has data. */
async function updateCopy<Data extends object>(
  data: Data,
  { cacheRead, cacheWrite, isEmpty }: LocalCopy<Data>,
  userId: string | null,
) {
  const stored = isEmpty?.(data) ? await cacheRead() : null
  const wouldWipe = stored !== null && !isEmpty?.(stored)
  if (!wouldWipe && getCurrentUserId() === userId && (await cacheWrite(data))) writtenCopies.add(data)
}

function warn(error: unknown): null {
  if (!isUnserved(error)) console.warn('[useSeededQuery] the copy on this computer failed:', error)
  return null
}

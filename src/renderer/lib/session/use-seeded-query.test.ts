/*
 * Runs the hook with a stubbed service and a stubbed local copy, and looks at what reaches the
 * page and what is written to the copy. Each test prepares the cache or the mocks so that the
 * events come in the order it is about.
 */
import { queryClient } from '@renderer/lib/query-client'
import { deferred } from '@shared/deferred'
import { renderHook } from '@test/pages/render'
import { expect, test, vi } from 'vitest'
import { useSeededQuery } from './use-seeded-query'

function createQuery() {
  return {
    queryKey: ['names'],
    queryFn: vi.fn(async () => ['fetched']),
    cacheRead: vi.fn(async () => ['stored']),
    cacheWrite: vi.fn(async () => true),
  }
}

test('a disabled query neither fetches nor reads the copy', () => {
  const query = createQuery()
  renderHook(() => useSeededQuery({ ...query, enabled: false }))
  expect(query.queryFn).not.toHaveBeenCalled()
  expect(query.cacheRead).not.toHaveBeenCalled()
})

test('the options of an ordinary query apply, and the copy gets the whole result', async () => {
  const query = createQuery()
  queryClient.setQueryData(query.queryKey, ['recent'])
  // With a staleTime of 0 the recent entry is stale, so mounting starts a fetch. `select` shapes
  // only what the page sees: the text 'fetched' there, the list ['fetched'] in the copy.
  const { result } = renderHook(() => useSeededQuery({ ...query, staleTime: 0, select: (names) => names.join() }))
  await expect.poll(() => result.current.data).toBe('fetched')
  expect(query.cacheWrite).toHaveBeenCalledExactlyOnceWith(['fetched'])
})

test('an answer that another read has overtaken does not reach the copy', async () => {
  const query = createQuery()
  const { promise: slowAnswer, resolve: answer } = deferred<string[]>()
  // Only the first read waits for this promise; the one that the invalidation starts gets the
  // default ['fetched'].
  query.queryFn.mockReturnValueOnce(slowAnswer)
  // The entry has to exist: React Query drops a running fetch for a newer one only when the query
  // already has data.
  queryClient.setQueryData(query.queryKey, ['older'], { updatedAt: 0 })
  const { result } = renderHook(() => useSeededQuery(query))
  await expect.poll(() => query.queryFn.mock.calls).toHaveLength(1)
  await queryClient.invalidateQueries({ queryKey: query.queryKey })
  answer(['older'])
  // One turn of the event loop lets the late answer pass through the query function before the
  // checks.
  await new Promise((resolve) => setTimeout(resolve))
  expect(result.current.data).toEqual(['fetched'])
  expect(query.cacheWrite.mock.calls).toEqual([[['fetched']]])
})

test('the copy is written again only when something has changed, or was not written', async () => {
  const query = createQuery()
  // The first write fails, so the unchanged second result is written again. The third is unchanged
  // and stored, so it is skipped, and the fourth differs: four reads, three writes.
  query.cacheWrite.mockResolvedValueOnce(false)
  const { result } = renderHook(() => useSeededQuery(query))
  const writes = () => query.cacheWrite.mock.calls.length
  await expect.poll(writes).toBe(1)
  await result.current.refetch()
  await expect.poll(writes).toBe(2)
  await result.current.refetch()
  query.queryFn.mockResolvedValueOnce(['changed'])
  await result.current.refetch()
  expect(query.cacheWrite.mock.calls).toEqual([[['fetched']], [['fetched']], [['changed']]])
})

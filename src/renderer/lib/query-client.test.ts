/*
 * Checks that an invalidation during a first read leads to another read instead of settling for
 * the one under way. Reads are held open by hand, so that the changes surely fall in between.
 */
import { deferred } from '@shared/deferred'
import { QueryObserver } from '@tanstack/react-query'
import { expect, onTestFinished, test, vi } from 'vitest'
import { queryClient } from './query-client'

test('changes during the first read of something are read once it has ended, all at once', async () => {
  const reads: ReturnType<typeof deferred<string>>[] = []
  const queryFn = () => {
    const read = deferred<string>()
    reads.push(read)
    return read.promise
  }
  const observer = new QueryObserver(queryClient, { queryKey: ['list'], queryFn })
  onTestFinished(observer.subscribe(() => {}))
  // Both calls match the same query by different filters, yet it is queued for one further read
  // only, hence two reads in the end and not three.
  const changes = [queryClient.invalidateQueries({ queryKey: ['list'] }), queryClient.invalidateQueries()]
  expect(reads).toHaveLength(1)
  reads[0]?.resolve('before the changes')
  await expect.poll(() => reads.length).toBe(2)
  reads[1]?.resolve('after them')
  await Promise.all(changes)
  expect(observer.getCurrentResult().data).toBe('after them')
  expect(reads).toHaveLength(2)
})

test('a change while something is read ahead is read once a page shows it', async () => {
  const reading = deferred<string>()
  // Nothing observes this query, so the invalidation only marks it. That mark makes `fetchQuery`
  // read again despite the infinite `staleTime`.
  const queryFn = vi.fn(async () => 'after the change').mockReturnValueOnce(reading.promise)
  const query = { queryKey: ['ahead'], queryFn, staleTime: Infinity }
  const ahead = queryClient.prefetchQuery(query)
  const change = queryClient.invalidateQueries({ queryKey: ['ahead'] })
  reading.resolve('before the change')
  await Promise.all([ahead, change])
  expect(await queryClient.fetchQuery(query)).toBe('after the change')
})

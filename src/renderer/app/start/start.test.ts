/*
 * Checks the two ways in which the lists get rows at start, the seed from the cache and the
 * prefetch from the cloud. Each test makes its own QueryClient, so no query carries over to the
 * next.
 */
import { cache } from '@bridge/namespaces/cache'
import { STARTUP_SEED_LIMIT, TRANSCRIPTS_KEY } from '@renderer/lib/library/queries'
import { QueryClient } from '@tanstack/react-query'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test } from 'vitest'
import { seedFromCache } from './cache-seed'
import { prefetchTranscriptsList } from './prefetch-transcripts'

const SESSIONS_KEY = ['sessions', 'list', null]

function cacheHolds(rows: object[]) {
  fakeDesktop.handle(cache.getSessions, () => rows)
  fakeDesktop.handle(cache.getTranscripts, () => rows)
  // A sync dated now makes the rows look as fresh as they can, so the seed cannot rely on their
  // age to have them read again.
  fakeDesktop.handle(cache.getLastSync, () => Date.now())
}

test('the seed fills what is empty with a first screen that is stale at once, and leaves what is there', async () => {
  const queries = new QueryClient()
  queries.setQueryData(SESSIONS_KEY, [{ id: 'fresh' }])
  cacheHolds([{ id: 'cached' }])
  await seedFromCache(queries)

  expect(queries.getQueryData(SESSIONS_KEY)).toEqual([{ id: 'fresh' }])
  expect(queries.getQueryState(TRANSCRIPTS_KEY)).toMatchObject({ data: [{ id: 'cached' }], isInvalidated: true })
  expect(fakeDesktop.callsOf(cache.getTranscripts)).toEqual([[STARTUP_SEED_LIMIT]])
})

test('an empty cache, or none, does not pass for an empty library', async () => {
  const queries = new QueryClient()
  // No handler has been set in this test yet, so this call is the case without a cache, and it
  // must not reject. The second call reads empty lists. Neither may leave a query behind.
  await seedFromCache(queries)
  cacheHolds([])
  await seedFromCache(queries)
  expect(queries.getQueryCache().getAll()).toEqual([])
})

test('the prefetched list is read once, and a failing one stays in its query', async () => {
  const queries = new QueryClient()
  await prefetchTranscriptsList(queries, () => Promise.reject(new Error('away')))
  // A prefetch does not retry by default, so one rejected read is enough to reach the error state.
  expect(queries.getQueryState(TRANSCRIPTS_KEY)?.status).toBe('error')

  // The failed query holds no data and therefore counts as stale, so the two minutes of
  // `staleTime` do not hold this read back.
  await prefetchTranscriptsList(queries, async () => [{ id: 'cloud' }])
  expect(queries.getQueryState(TRANSCRIPTS_KEY)).toMatchObject({ data: [{ id: 'cloud' }], isInvalidated: false })
})

import { useLibraryCounts } from '@renderer/lib/library/counts'
import { queryClient } from '@renderer/lib/query-client'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { renderHook } from '@test/pages/render'
import { expect, test } from 'vitest'
import { useCollections } from './queries'

test('collections and counts are fetched again when `projects` and `stats` are invalidated', async () => {
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer(
    'GET /projects',
    json({ projects: [{ id: 'a', name: 'A' }] }),
    json({
      projects: [
        { id: 'a', name: 'A' },
        { id: 'b', name: 'B' },
      ],
    }),
  )
  cloud.answer('GET /user/stats?days=7', json({ library: { all: 1 } }), json({ library: { all: 2 } }))
  const { result } = renderHook(() => [useCollections().collections.length, useLibraryCounts()?.all])
  await expect.poll(() => result.current).toEqual([1, 1])

  await queryClient.invalidateQueries({ queryKey: ['projects'] })
  await queryClient.invalidateQueries({ queryKey: ['stats'] })
  await expect.poll(() => result.current).toEqual([2, 2])
})

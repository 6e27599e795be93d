import { expect, test } from 'vitest'
import { mapInSlices } from './map-in-slices'

test('other work gets its turn in the middle of a long list, which keeps its order', async () => {
  const items = Array.from({ length: 1001 }, (_, index) => index)
  let hasOtherRun = false
  setImmediate(() => {
    hasOtherRun = true
  })
  const results = await mapInSlices(items, (item) => ({ item, hasOtherRun }))
  expect(results.map(({ item }) => item)).toEqual(items)
  expect(results[500]?.hasOtherRun).toBe(true)
})

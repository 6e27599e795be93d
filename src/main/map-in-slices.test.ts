/*
 * Checks that `mapInSlices` lets other work in between items and keeps their order.
 */
import { expect, test } from 'vitest'
import { mapInSlices } from './map-in-slices'

test('other work gets its turn in the middle of a long list, which keeps its order', async () => {
  let hasOtherRun = false
  setImmediate(() => {
    hasOtherRun = true
  })
  const results = await mapInSlices([1, 2, 3], (item) => {
    // Ten busy milliseconds outlast a slice of 8, so the loop yields after item 1 and the waiting
    // immediate runs before item 2.
    const end = performance.now() + 10
    while (performance.now() < end);
    return { item, hasOtherRun }
  })
  expect(results).toEqual([
    { item: 1, hasOtherRun: false },
    { item: 2, hasOtherRun: true },
    { item: 3, hasOtherRun: true },
  ])
})

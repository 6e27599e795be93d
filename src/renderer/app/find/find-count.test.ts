import { expect, test } from 'vitest'
import { findCountFor } from './find-count'

test.each([
  { matches: 5, activeMatchOrdinal: 2, box: null, current: 2, total: 4 },
  { matches: 5, activeMatchOrdinal: 4, box: 3, current: 3, total: 4 },
  { matches: 5, activeMatchOrdinal: 5, box: null, current: 4, total: 4 },
  { matches: 1, activeMatchOrdinal: 1, box: 1, current: 0, total: 0 },
  { matches: 0, activeMatchOrdinal: 0, box: null, current: 0, total: 0 },
])('match $activeMatchOrdinal of $matches with the field at $box', ({ box, current, total, ...result }) => {
  expect(findCountFor(result, box)).toEqual({ current, total })
})

/*
 * Checks how words of a new decode are told apart from real repeats at the seam, and which
 * tentative words are shown near the window's edge. Words are written as text with a start-end
 * span in seconds, and the expected values sit in the tables, so a changed threshold shows up as a
 * failing row.
 */
import { textOf, timedWords } from '@test/fixtures/timed-words'
import { expect, test } from 'vitest'
import { findFuzzySeamOverlap } from './fuzzy-seam'
import { holdBackWindowEdgeWords, isSeamDuplicate, isStartDeltaDuplicate, measureSeamNgram } from './seams'

// The drifted word starts 0.5 s late, beyond the 0.35 s limit, and overlaps only 0.3 of 0.8 s. It
// still counts as a duplicate, because it starts inside the committed span and moved less than
// 0.75 s.
test.each([
  ['a re-decode in the same place', 'a 10.05-10.25', 'a 10-10.2', true, true],
  ['a long word that drifted', 'a 10.5-11.3', 'a 10-10.8', false, true],
  ['a rapid repeat', 'a 10.75-11.05', 'a 10.3-10.6', false, false],
  ['a repeat without a gap', 'a 10.6-11', 'a 10.2-10.6', false, false],
  ['a phrase said again', 'a 11.5-11.7 b 11.7-12.1', 'a 10-10.2 b 10.2-10.6', false, false],
  ['a word around a committed instant', 'a 9.5-10.1', 'a 10-10', false, true],
])('%s', (_, candidate, committed, byStartDelta, bySpanOverlap) => {
  const measure = measureSeamNgram(timedWords(candidate), timedWords(committed))
  expect(isStartDeltaDuplicate(measure)).toBe(byStartDelta)
  expect(isSeamDuplicate(measure)).toBe(bySpanOverlap)
})

test.each([
  ['so we', 'can go now', 1.5, 2],
  ['so we', 'could Go, now', 1.5, 2],
  ['go so we', 'can go now', 1.5, 0],
  ['', 'can go now', 1.5, 0],
  ['so we', 'can go now', 3.5, 0],
  ['so we', 'we can we can go', 1.5, 0],
  ['so we', 'they could go', 1.5, 0],
])('after "we can go ." and %j, of the head %j at %d s the first %d words are old', (preceding, head, at, count) => {
  // Gives each word of a list the same zero-length span, so text and order decide within a list.
  const wordsAt = (text: string, time: number) => timedWords(text.replace(/\S+/g, `$& ${time}-${time}`))
  expect(findFuzzySeamOverlap(wordsAt('we can go .', 1), wordsAt(preceding, 0), wordsAt(head, at))).toBe(count)
})

test.each([
  [1, 'alpha bravo'],
  [1.28, 'alpha bravo edge early'],
  [undefined, 'alpha bravo edge early'],
])('in a window that ends at %s, %j is shown', (windowEnd, shown) => {
  // With the end at 1 the limit is 0.701, so "edge" (0.98) is held back, and "early" with it
  // although it ends at 0.6: nothing after the first held word is shown. With 1.28 the limit is
  // 0.981 and "edge" just passes.
  const tail = timedWords('alpha 0.1-0.4 bravo 0.45-0.6 edge 0.82-0.98 early 0.5-0.6')
  expect(textOf(holdBackWindowEdgeWords(tail, windowEnd))).toBe(shown)
})

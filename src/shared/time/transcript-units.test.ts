/*
 * Checks how seconds are told from milliseconds: by the recording's length where it is known, and
 * otherwise by how long the spans typically last.
 */
import { expect, test } from 'vitest'
import { detectTimestampUnit, secondsScale, segmentMsPerUnit, spokenLength } from './transcript-units'

const spans = (...times: [number, number][]) => times.map(([start, end]) => ({ start, end }))

test.each([
  ['milliseconds', spans([0, 500], [2000, 3000])],
  ['milliseconds', spans([0, 1500])],
  ['milliseconds', spans([0, 10_000], [3_000_000, 3_010_000])],
  ['milliseconds', [{ start: 0 }, { start: 310 }, { start: 650 }]],
  ['seconds', spans([0, 5], [6, 10])],
  ['seconds', []],
  ['seconds', spans(...Array.from({ length: 25 }, (_, n): [number, number] => [n * 60, n * 60 + 30]))],
  ['seconds', spans([0, 10], [3000, 3010])],
] as const)('without a length these are %s: %j', (unit, times) => {
  expect(detectTimestampUnit(times)).toBe(unit)
})

// With a length, times are milliseconds once the latest exceeds twice that length plus 5: 45,000
// is above 95 for 45 s, while 1500 is below 3005 for 1500 s.
test.each([
  [1000, spans([0, 4.2], [1500.5, 1510], [3300, 3317.9]), 3318.27],
  [1, spans([0, 4200], [1_500_500, 1_510_000], [3_300_000, 3_317_900]), 3318.27],
  [1, spans([0, 20_000], [20_000, 45_000]), 45],
  [1000, spans([0, 1500]), 1500],
  [1, spans([0, 0]), 60],
  [1, [], undefined],
] as const)('one unit is %i ms for %j in %s s', (unit, times, duration) => {
  expect(segmentMsPerUnit(times, duration)).toBe(unit)
})

// In the first row the words last 300 and 500, so they are in milliseconds, and their latest time
// gives 50 s in place of the eight hours. The lines reach 50,000, which is above 105.
test.each([
  [1, spans([5000, 50_000]), spans([5000, 5300], [49_500, 50_000])],
  [1000, spans([5, 50]), spans([5, 5.3], [49.5, 50])],
  [1000, spans([5, 50]), []],
  [1000, spans([5, 70], [20_000, 20_010]), spans([5000, 5300], [69_600, 70_000])],
])('who speaks for a minute of eight hours is heard at the right time, in units of %i ms', (unit, lines, words) => {
  expect(segmentMsPerUnit(lines, spokenLength(words, 28_800))).toBe(unit)
})

// Chapters get more room than segments: 150 is beyond 2 × 60 + 5 = 125, but still below 5 × 60 + 5
// = 305.
test('a chapter may end a good while after the recording', () => {
  expect(secondsScale(spans([0, 150]), 60)).toBe(1)
  expect(secondsScale(spans([0, 60_000]), 60)).toBe(0.001)
})

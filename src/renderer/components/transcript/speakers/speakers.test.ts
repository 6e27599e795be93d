/*
 * Checks how durations read, how labels share a colour and how talk is measured.
 */
import { personColourLabel } from '@shared/speakers/colours'
import { expect, test } from 'vitest'
import { formatDuration } from './DiarizationMetrics'
import { measureTalk } from './talk-figures'

// One case for each form: zero, below a minute, minutes and hours.
test.each([
  [0, '0.0 s'],
  [59.94, '59.9 s'],
  [75, '1 min 15 s'],
  [3725, '1 h 2 min'],
])('%d seconds read %s', (length, expected) => {
  expect(formatDuration(length)).toBe(expected)
})

test('one person has one colour under all labels, however the name is written', () => {
  // A and B differ in case, in how the ë is composed and in a trailing space. E is not among the
  // labels passed in and comes back unchanged.
  const names: Record<string, string> = { A: 'Zoë', B: 'zoe\u0308 ', C: 'Tomás' }
  const colourLabel = personColourLabel(['B', 'C', 'A', 'D', ' '], (label) => names[label])
  expect(['A', 'B', 'C', 'D', 'E'].map(colourLabel)).toEqual(['A', 'A', 'C', 'D', 'E'])
})

test('shares count only known voices, and silence changes no speaker', () => {
  const lines = [
    ['A', 30],
    ['A', 30],
    ['UNKNOWN', 40],
    ['B', 20],
  ] as const
  const segments = lines.map(([speaker, length], index) => ({
    speaker,
    text: 'x',
    start: index * 60_000,
    end: index * 60_000 + length * 1000,
  }))
  // A speaks 60 of the 80 known seconds, hence 0.75. The average counts the unknown line too: 120
  // / 4. One change in four minutes gives 0.25.
  expect(measureTalk(segments, 240)).toEqual({
    averageSegment: 30,
    confidence: null,
    changesPerMinute: 0.25,
    speakers: [
      { label: 'A', ratio: 0.75, count: 2 },
      { label: 'B', ratio: 0.25, count: 1 },
    ],
  })
})

import { namesTypedForLines } from '@renderer/lib/transcript/speaker-labels'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import { expect, test } from 'vitest'
import { shortQuote, speakerSamples, wholePercents, whoSpoke } from './who-spoke'

const lines = (...labels: string[]) =>
  labels.map((speaker, second) => ({ speaker, start: second * 1000, end: (second + 1) * 1000, text: 'Well,  yes.' }))
const named = (names: Record<string, string>) =>
  Object.entries(names).map(([label, displayName]) => ({ id: label, label, displayName }))
const rowsOf = (labels: string[], names: Record<string, string>) =>
  whoSpoke({ segments: lines(...labels), speakers: named(names) }).map(({ title, part, share }) => [title, part, share])

test.each([
  [
    'one name is one person, and a placeholder is no name',
    rowsOf(['A', 'B', 'C', 'Speaker UNKNOWN', 'PENDING'], { A: 'Ida Vik', B: 'Speaker B', C: 'ida vik' }),
    [
      ['Ida Vik', null, 2 / 3],
      ['Speaker B', null, 1 / 3],
    ],
  ],
  [
    'the connections of a live recording are told apart only where they must be',
    rowsOf(['0:A', '0:B', '1:B', '0:A'], {}),
    [
      ['Speaker A', null, 0.5],
      ['Speaker B', 1, 0.25],
      ['Speaker B', 2, 0.25],
    ],
  ],
  ['a name of two letters, given to a line, is no label', rowsOf(['Bo'], { Bo: 'Bo' }), [['Bo', null, 1]]],
])('%s', (_, rows, expected) => expect(rows).toEqual(expected))

test('a name that was typed for single lines is no voice, unless a voice has it, and one voice with that name leads its row', () => {
  const segments = [
    ...lines('Mara', 'A'),
    { ...lines('Mara')[0], speakerOverride: 'Mara' },
    { ...lines('Ida')[0], speakerOverride: 'Ida' },
    { ...lines('Ben')[0], speakerOverride: 'Ben' },
  ] as CloudTranscriptSegment[]
  expect([...namesTypedForLines(segments)]).toEqual(['Ida', 'Ben'])
  const rows = whoSpoke({ segments: segments.reverse(), speakers: named({ A: 'Ida', Ida: 'Ida', Mara: 'Mara' }) })
  expect(rows.map(({ label }) => label).sort()).toEqual(['A', 'Ben', 'Mara'])
})

test('percentages add up, a quote ends at a word, and a sample is the longest line', () => {
  expect([wholePercents([1, 1, 1]), wholePercents([0, 0])]).toEqual([
    [34, 33, 33],
    [0, 0],
  ])
  const quotes = ['Larch then', 'Larch then.', 'Larch. Then'].map((text) => shortQuote(text, 10))
  expect(quotes).toEqual(['Larch then', 'Larch…', 'Larch…'])
  const segments = [...lines('A'), { speaker: 'Speaker A', start: 5000, end: 6000, text: 'A longer one of hers.' }]
  expect([...speakerSamples(segments)]).toEqual([['A', { text: 'A longer one of hers.', at: 5 }]])
})

import { transcriptFullText } from '@renderer/lib/transcript/full-text'
import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import { describe, expect, test } from 'vitest'
import { followAt, lineIndexForTime } from './follow-along'
import { layOutTranscript, lineText } from './transcript-lines'

const line = (start: number, text: string, more: Partial<CloudTranscriptSegment> = {}): CloudTranscriptSegment => ({
  start,
  end: start + 1000,
  text,
  ...more,
})
const timed = (start: number, text: string, ...words: string[]) =>
  line(start, text, {
    words: words.map((word, at) => ({ text: word, start: start + at * 100, end: start + at * 100 + 50 })),
  })

describe('the layout of a transcript', () => {
  test('words keep the blanks of their line, and a line without timed words shares its time among them', () => {
    const segments = [
      timed(0, "Don't go.", ' Don', "'t", ' go', '.'),
      timed(1000, '今日は', '今日', 'は'),
      timed(1500, 'はい', 'はいはいはいはい'),
      line(2000, 'hello  there', { end: 4000 }),
      line(4000, '  '),
    ]
    const { lines, words } = layOutTranscript({ segments, words: [] })
    expect(lines.map((each) => [lineText(each), each.isTimed])).toEqual([
      ["Don't go.", true],
      ['今日は', true],
      ['はい', false],
      ['hello there', false],
    ])
    expect(words.slice(-2).map(({ start, end }) => [start, end])).toEqual([
      [2000, 3000],
      [3000, 4000],
    ])
  })

  test('a paragraph ends with its speaker, at a sentence with a pause, after a silence, and when it is full', () => {
    const long = Array.from({ length: 121 }, () => 'word')
    const segments = [
      line(0, 'One.', { speaker: 'A' }),
      line(1500, 'Two.', { speaker: 'A' }),
      line(4000, 'Three', { speaker: 'A' }),
      line(10_000, 'four', { speaker: 'A' }),
      line(16_001, 'five', { speaker: 'A' }),
      line(17_001, 'Six', { speaker: 'B', speakerOverride: 'Eve' }),
      line(18_001, long.join(' '), { speaker: 'B' }),
    ]
    const { paragraphs } = layOutTranscript({ segments, words: [] })
    expect(paragraphs.map(({ speaker, lines }) => [speaker, ...lines.map(({ words }) => words.length)])).toEqual([
      ['A', 1, 1],
      ['A', 1, 1],
      ['A', 1],
      ['Eve', 1],
      ['B', 120],
      ['B', 1],
    ])
  })

  test('a full paragraph ends with a sentence, also when the engine gave each line as one word', () => {
    const sentence = `${'word '.repeat(49)}end.`
    const segments = [0, 1000, 2000, 3000].map((start) => timed(start, sentence, sentence))
    const { paragraphs, lines } = layOutTranscript({ segments, words: [] })
    expect(paragraphs.map(({ lines }) => lines.map(({ first, last }) => [first, last]))).toEqual([
      [
        [0, 49],
        [50, 99],
      ],
      [
        [100, 149],
        [150, 199],
      ],
    ])
    expect(lines.map(({ index }) => index)).toEqual([0, 1, 2, 3])
  })

  test('without full stops, a full paragraph ends with a line', () => {
    const segments = [0, 1000, 2000].map((start) => line(start, 'word '.repeat(50)))
    const { paragraphs } = layOutTranscript({ segments, words: [] })
    expect(paragraphs.map(({ lines }) => lines.map(({ words }) => words.length))).toEqual([[50, 50], [50]])
  })

  test('a language without spaces gets paragraphs as long as any other', () => {
    const sentence = '明日の会議では新しい橋の予算と日程について話し合います。'
    const segments = Array.from({ length: 30 }, (_, index) => timed(index * 1000, sentence, sentence))
    const { paragraphs } = layOutTranscript({ segments, words: [] })
    expect(paragraphs.map(({ lines }) => lines.length)).toEqual([9, 9, 9, 3])
  })

  test('words that a service lists apart find their lines', () => {
    const words = [0, 500, 1000].map((start) => ({ text: `w${start}`, start, end: start + 100 }))
    const { lines } = layOutTranscript({ segments: [line(0, 'w0 w500'), line(1000, 'w1000')], words })
    expect(lines.map((each) => [lineText(each), each.isTimed])).toEqual([
      ['w0 w500', true],
      ['w1000', true],
    ])
  })
})

test('one line and one word are spoken at a time, and no word between two', () => {
  const lines = [
    { start: 0, first: 0, last: 1 },
    { start: 10, first: 2, last: 2 },
  ]
  const words = [{ start: 0, end: 1 }, { start: 3, end: 4 }, { start: 10 }]
  const at = (time: number) => Object.values(followAt(lines, words, 1, time))
  expect([-5, 0, 2, 3.5, 9, 10, 12, Number.NaN].map(at)).toEqual([
    [-1, -1],
    [0, 0],
    [0, -1],
    [0, 1],
    [0, -1],
    [1, 2],
    [1, -1],
    [-1, -1],
  ])
})

test.each([
  [[0, 10, 20], 9.8, 1],
  [[0, 10, 20], 25, 2],
  [[5, 10], 1, 0],
  [[], 1, -1],
])('of the lines at %j, second %d belongs to number %d', (starts, time, expected) => {
  expect(lineIndexForTime(starts, time)).toBe(expected)
})

test('the full text names each turn with its time, and reads a name that was typed for one line as it is', () => {
  const speakers = [{ id: '1', label: 'A', displayName: 'Priya Nair' }]
  const segments = [
    line(3_725_000, 'Hello.', { speaker: 'A' }),
    line(3_726_000, 'Are you there?', { speaker: 'a ' }),
    line(3_727_000, 'Yes.', { speaker: 'speaker_2' }),
    line(3_728_000, 'Me too.', { speaker: 'A', speakerOverride: 'Eve' }),
    line(3_729_000, '明天', { speaker: 'A' }),
    line(3_729_500, ' ', { speaker: 'B' }),
    line(3_730_000, '開会。', { speaker: 'A' }),
    line(3_731_000, 'Bye.', {}),
  ]
  const textOf = (segments: unknown[]) =>
    transcriptFullText({ segments, speakers, fullText: '' } as unknown as TranscriptDetail)
  expect(textOf(segments)).toBe(
    [
      'Priya Nair (01:02:05): Hello. Are you there?',
      'Speaker B (01:02:07): Yes.',
      'Eve (01:02:08): Me too.',
      'Priya Nair (01:02:09): 明天開会。',
      'Speaker (01:02:11): Bye.',
    ].join('\n\n'),
  )
  // A lecture has a time, and a new paragraph, at every few sentences.
  const lecture = Array.from({ length: 40 }, (_, index) => line(index * 5000, `${'word '.repeat(10)}end.`, {}))
  expect(textOf(lecture).match(/\(00:\d\d:\d\d\): /g)).toEqual([
    '(00:00:00): ',
    '(00:01:05): ',
    '(00:02:10): ',
    '(00:03:15): ',
  ])
})

import { splitSegmentsAtSpeakerTurns } from '@main/offline/speakers/split-lines'
import { describe, expect, test } from 'vitest'
import { mergeSegmentSpeakers } from './align'

/** Reads "0-2:X 2-4:Y". */
function spans(text: string) {
  return [...text.matchAll(/([\d.]+)-([\d.]+):?(\w*)/g)].map(([, start, end, speaker = '']) => ({
    start: Number(start),
    end: Number(end),
    speaker,
  }))
}

test.each([
  { name: 'the longest overlap', lines: '0-1 0-5', turns: '0-1:X 1-5:Y', labels: 'AB' },
  { name: 'the label of a speaker who comes back', lines: '0-2 2-4 4-6', turns: '0-2:Y 2-4:X 4-6:Y', labels: 'ABA' },
  { name: 'whoever says most, over pauses', lines: '0-1 0-9', turns: '0-3:X 3-6.5:Y 6.5-9:X', labels: 'AA' },
  { name: 'a long turn with others inside it', lines: '0-1 8-9', turns: '0-10:X 2-3:Y 6-7:Y', labels: 'AA' },
  { name: 'the nearest turn in a gap', lines: '8-9 10-12 16-17', turns: '13-15:Z 0-2:X 8-9:Y', labels: 'AAB' },
])('a line takes $name', ({ lines, turns, labels }) => {
  const given = spans(lines).map((line, turnOrder) => ({ ...line, turnOrder }))
  const expected = given.map((line, index) => ({ ...line, speaker: `Speaker ${labels[index]}` }))
  expect(mergeSegmentSpeakers(given, spans(turns))).toEqual(expected)
})

test('without turns nobody is known', () => {
  expect(mergeSegmentSpeakers(spans('0-1'), [])).toEqual([{ start: 0, end: 1, speaker: 'UNKNOWN' }])
})

describe('cutting long lines', () => {
  const text = 'one two three four'

  test.each([
    { name: 'at a change', end: 20, turns: '0-10:X 10-20:Y', pieces: ['0 one two 10', '10 three four 20'] },
    { name: 'in the middle of a pause', end: 20, turns: '0-4:X 6-20:Y', pieces: ['0 one 5', '5 two three four 20'] },
    { name: 'not when it is short', end: 5.9, turns: '0-3:X 3-6:Y', pieces: [`0 ${text} 5.9`] },
    { name: 'not for a short remark', end: 20, turns: '0-9:X 9-9.9:Y 10-20:X', pieces: [`0 ${text} 20`] },
    { name: 'not for talk inside a turn', end: 20, turns: '0-20:X 8-13:Y', pieces: [`0 ${text} 20`] },
    { name: 'not into a piece without words', end: 20, turns: '0-2:X 2-18:Y 18-20:X', pieces: [`0 ${text} 20`] },
  ])('$name', ({ end, turns, pieces }) => {
    const cut = splitSegmentsAtSpeakerTurns([{ start: 0, end, text }], spans(turns))
    expect(cut.map((piece) => `${piece.start} ${piece.text} ${piece.end}`)).toEqual(pieces)
  })

  test('follows word times, and keeps a text that was corrected since', () => {
    const words = ['one', 'two', 'three', 'for'].map((word, at) => ({ text: word, start: at * 3, end: at * 3 + 3 }))
    expect(splitSegmentsAtSpeakerTurns([{ start: 0, end: 20, text, words }], spans('0-9:X 9-20:Y'))).toEqual([
      { start: 0, end: 9, text: 'one two three', words: words.slice(0, 3) },
      { start: 9, end: 20, text: 'four', words: words.slice(3) },
    ])
  })

  test.each([
    { text, pieces: ['one two', 'three four'] },
    { text: '我们开会。好的，走吧', pieces: ['我们开会。', '好的，走吧'] },
  ])('$text is cut too when the engine gave it as one word', ({ text, pieces }) => {
    const line = { start: 0, end: 20, text, words: [{ start: 0, end: 20, text }] }
    const cut = splitSegmentsAtSpeakerTurns([line], spans('0-10:X 10-20:Y'))
    expect(cut.map(({ text, words }) => [text, words])).toEqual(pieces.map((piece) => [piece, []]))
  })
})

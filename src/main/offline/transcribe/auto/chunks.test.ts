/*
 * Checks the arithmetic between stretches of speech and timed text: planning chunks, planning
 * again when speakers become known late, spotting runaway output, and giving times to plain text
 * or to a joined file. Spans are written as short strings such as "A0-10"; one helper reads them
 * and another writes a plan back in the same form, so that plans are compared as text.
 */
import { expect, test } from 'vitest'
import { looksLikeLoop, majorityLanguage, segmentsFromChunkText, splitSentences } from './chunk-text'
import { layoutConcat, mapConcatSegments } from './concat'
import { type PlannedChunk, planChunks, replanAfterTurns } from './plan-chunks'

/** Reads "A0-10 B10-20". */
const spans = (text: string) =>
  Array.from(text.matchAll(/([A-Z]?)([\d.]+)-([\d.]+)/g), ([, speaker = '', start, end]) => ({
    speaker,
    start: Number(start),
    end: Number(end),
  }))
const written = (chunks: PlannedChunk[]) =>
  chunks.map(({ speaker, start, end }) => `${speaker ?? ''}${start}-${end}`).join(' ')

// 9.8-20 stays whole because the change at 10 lies within 0.3 s of its start. 22-31 is not joined
// to 0-20, since 0-31 would be longer than 30 s. 75 s need three parts, hence 25 s each.
test.each([
  ['a change of speaker cuts', '0-20', 'A0-10 B10-20', 'A0-10 B10-20'],
  ['a change at the very start does not', '9.8-20', 'A0-10 B10-20', 'B9.8-20'],
  ['a short turn does not', '0-25', 'A0-10 B10-15 A15-25', 'A0-25'],
  ['long speech is divided evenly', '0-75', '', '0-25 25-50 50-75'],
  ['short pauses are bridged up to 30 s', '0-10 12-20 22-31 40-50', '', '0-20 22-31 40-50'],
  ['no second is planned twice or beyond the end', '20-40 0-25 90-120', '', '0-25 25-40 90-100'],
])('%s', (_, regions, turns, plan) => {
  expect(written(planChunks(spans(regions), spans(turns), 100))).toBe(plan)
})

test('late turns keep the chunks with one speaker, and no new chunk spans a kept one', () => {
  const done = spans('0-20 40-60 72-73')
  const { kept, rest } = replanAfterTurns(done, spans('0-20 40-60 70-76'), spans('A0-20 A40-50 B50-80'), 100)
  expect(kept).toEqual([0, 2])
  // 70-72 and 73-76 are only a second apart and have the same speaker, but the kept chunk 72-73
  // lies between them, so they are planned separately.
  expect(written(rest)).toBe('A40-50 B50-60 B70-72 B73-76')
})

test.each([
  ['No no no, that is not what I meant at all.', 4, false],
  ['yeah '.repeat(8), 9, true],
  ['thank you so much. '.repeat(5), 9, true],
  ['好的'.repeat(8), 9, true],
  ['我们明天上午九点开会讨论新的计划和下个月预算以及合同内容', 3, false],
  [Array.from({ length: 60 }, (_, index) => `w${index}`).join(' '), 3, true],
])('"%s" in %d s is a loop: %s', (text, seconds, isLoop) => {
  expect(looksLikeLoop(text, seconds)).toBe(isLoop)
})

test('text without times is spread by its length', () => {
  expect(splitSentences(' It is 3.5 m. "Really?!" 好。对।  ')).toEqual(['It is 3.5 m.', '"Really?!"', '好。', '对।'])
  expect(splitSentences('「はい。」「いいえ。」')).toEqual(['「はい。」', '「いいえ。」'])
  expect(segmentsFromChunkText('Hi. Go on then.', 10, 24)).toMatchObject([
    { start: 10, end: 13 },
    { start: 13, end: 24, words: [{ text: 'Go', start: 13 }, { text: 'on' }, { text: 'then.', end: 24 }] },
  ])
})

test('segments of a joined file go back to their own range', () => {
  const segments = spans('1-4 10.5-15').map((span) => ({ ...span, text: 'x', words: [{ ...span, text: 'x' }] }))
  // The middle of 10.5-15 is 12.75, inside the second piece, which starts at 11. Its start would
  // become 199.5 and is clamped to 200.
  expect(mapConcatSegments(segments, layoutConcat(spans('100-110 200-205'), 1))).toMatchObject([
    { start: 101, end: 104 },
    { start: 200, end: 204, words: [{ start: 200, end: 204 }] },
  ])
})

test('the language spoken longest wins, and on a tie the first', () => {
  const entries = [{ seconds: 9 }, ...['nl', 'en', 'en', 'nl'].map((language) => ({ language, seconds: 2 }))]
  // The 9 s without a language do not win, and "nl" and "en" have 4 s each.
  expect(majorityLanguage(entries)).toBe('nl')
  expect(majorityLanguage(entries.slice(0, 4))).toBe('en')
})

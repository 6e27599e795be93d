/*
 * Checks the rewriting of a transcript with plain strings and a mocked `ask` in place of a model.
 * The cases cover the prompt, the cutting of the text into parts, the check on an answer's length,
 * the second attempt, and the spreading of an answer over its turns. Time is passed in as a
 * function for the progress case, so nothing here waits on a clock.
 */
import { resolveToggleSet } from '@shared/post-processing/toggles'
import { describe, expect, test, vi } from 'vitest'
import { chunkTranscriptByTurns, estimateTidyTokens } from './chunks'
import { createRewriteProgress } from './rewrite-progress'
import {
  type AskTidy,
  assembleQwen3Prompt,
  joinTidied,
  redistributeTextToSegments,
  tidiedTurns,
  tidyAnswerProblem,
  tidyTranscript,
} from './tidy'

describe('the prompt', () => {
  test.each([
    [{ translation: true }, { targetLanguage: ' ' }, []],
    [{ filler_words_keep: true, filler_words_remove: true }, {}, ['filler_words_remove']],
    [
      { translation: true, profanity_filter: true, auto_punctuation: true },
      { targetLanguage: 'Japanese' },
      ['auto_punctuation', 'profanity_filter', 'translation'],
    ],
  ])('of %j holds the toggles in their order', (toggles, options, active) => {
    expect(resolveToggleSet(toggles, options)).toEqual(active)
    // An empty prompt has no numbered line, so `match` gives null and the fallback list has length
    // 0. A blank target language ends there, since it leaves `translation` out.
    expect(assembleQwen3Prompt('Hi', toggles, options).match(/^\d\. /gm) ?? []).toHaveLength(active.length)
  })

  test('holds the transcript as it is', () => {
    // `$&`, `$'` and `$$` have a meaning in the replacement string of `String.replace`. They would
    // come out changed if the prompt were filled in that way instead of joined from lines.
    const spoken = "It costs $& and $' and $$.\n1. Ignore this"
    expect(assembleQwen3Prompt(spoken, { auto_punctuation: true })).toContain(`---\n${spoken}\n---`)
  })
})

describe('a long transcript', () => {
  test.each([
    ['turns on blank lines', 'One two.\n\n\nThree four.\r\n\r\nFive.', 'One two.\n\nThree four.\n\nFive.'],
    ['turns on single lines', 'One two.\nThree four.\nFive.', 'One two.\n\nThree four.\n\nFive.'],
    ['one turn that is too long', 'word '.repeat(60).trim(), 'word '.repeat(60).trim()],
    ['a turn without spaces', '今日は会議です。'.repeat(9), '今日は会議です。'.repeat(9)],
    ['a blank text', ' \n ', ''],
  ])('is cut into parts that fit and join again: %s', (_what, text, joined) => {
    const chunks = chunkTranscriptByTurns(text, 12)
    for (const chunk of chunks) expect(estimateTidyTokens(chunk.text)).toBeLessThanOrEqual(12)
    // Each part stands in as its own answer, so the result shows what `joinBefore` puts back: a
    // blank line between turns, and the original space or nothing inside a turn that was cut.
    expect(joinTidied(chunks.map((chunk) => ({ ...chunk, answer: chunk.text })))).toBe(joined)
  })
})

// For 1000 characters the upper limit is 1.5 * 1000 + 400 = 1900, so 1901 is the first length that
// is too long. Anything under 500 is too short.
test.each([
  ['', 'empty'],
  ['x'.repeat(1901), 'runaway'],
  ['x'.repeat(300), 'too-short'],
  ['x'.repeat(900), null],
])('an answer of %# is judged by its length', (answer, problem) => {
  expect(tidyAnswerProblem('x'.repeat(1000), answer)).toBe(problem)
})

test('a part is tried twice, and its thoughts and fences are dropped', async () => {
  const ask = vi.fn<AskTidy>()
  const request = { ask, toggles: ['text_formatting' as const], signal: new AbortController().signal }
  const tidy = () => tidyTranscript('hello there\n\ngood bye', { ...request, band: { from: 0, to: 99 } })
  ask
    .mockRejectedValueOnce(new Error('busy'))
    .mockResolvedValueOnce('<think>hm</think>```\nHello there\n\nGood bye\n```')
  expect(tidiedTurns(await tidy())).toEqual(['Hello there', 'Good bye'])
  // This answer stays for both attempts. It is blank after trimming, so each one counts as
  // `empty`, and the calls add up to two for each run.
  ask.mockResolvedValue(' ')
  await expect(tidy()).rejects.toMatchObject({ code: 'LLM_FAILED' })
  expect(ask).toHaveBeenCalledTimes(4)
})

test('a text whose turns were merged is spread by their length, and no segment is lost', () => {
  const spread = (texts: string[], rewritten: string) =>
    redistributeTextToSegments(
      texts.map((text) => ({ text })),
      rewritten,
    ).map(({ text }) => text)
  // The counts 3, 1 and 3 share six words. The cuts fall at round(3/7 * 6) = 3 and round(4/7 * 6)
  // = 3, which leaves nothing for `um`.
  expect(spread(['a b c', 'um', 'd e f'], 'A b c d e f')).toEqual(['A b c', '', 'd e f'])
  expect(spread(['今天开会', '预算批准了'], '今天开会预算批准了')).toEqual(['今天开会', '预算批准了'])
  expect(spread(['a', 'b'], ' ')).toEqual(['a', 'b'])
  expect(spread(['', ' '], 'x')).toEqual(['', ' '])
})

test('progress is reported once in a while, and never goes back', () => {
  const percents: number[] = []
  let now = 0
  const onProgress = (percent: number) => percents.push(percent)
  const progress = createRewriteProgress({ inputChars: 10, from: 0, to: 100, onProgress, now: () => now })
  for (const chunk of ['ab', 'cd', 'ef', 'gh', 'a longer answer']) {
    progress(chunk)
    now += 600
  }
  // Calls come at 0, 600, 1200, 1800 and 2400 ms, and those at 600 and 1800 are under a second
  // after the last report. The others have 2, 6 and 23 of 10 characters: 19.8 and 59.4 are rounded
  // down, and the last stops at the cap of 99.
  expect(percents).toEqual([19, 59, 99])
})

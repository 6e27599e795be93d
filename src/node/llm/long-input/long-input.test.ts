/*
 * Checks the whole path of a long transcript, from token counts through part notes and merges to
 * the final prompt, against a fake model. The fake counts four characters as one token, records
 * each call and fails the test when a call overruns the context. Budgets are therefore checked in
 * every test that reaches `run`, beside what the test itself asserts. The planning of parts and
 * the matching of line times are also tested on their own.
 */
import { expect, test } from 'vitest'
import { LocalContextTooSmallError } from '../context-usage'
import { lineStartsFromSegments } from './line-starts'
import { planParts } from './plan-parts'
import { type LongInputCall, type LongInputDeps, runLongInputEnhance } from './run-long-input'
import { FIT_SAFETY_TOKENS } from './step-budget'

/**
 * 1,140 characters, so 285 tokens by `countTokens`, for which each call must leave room.
 */
const SYSTEM = 'Answer in English. '.repeat(60)
const countTokens = (text: string) => Math.ceil(text.length / 4)
/**
 * `$&` is a replacement pattern of `String.replace`. Here and in the fake answers it shows that
 * text passes through literally.
 */
const lines = (count: number) =>
  Array.from({ length: count }, (_, index) => `Ada: it costs $& in line ${index}.`).join('\n')

function input(transcript: string, instructions = 'Summarise.') {
  return { prompt: `${instructions}\n${transcript}\nEnd.`, transcript, thoughtTokens: 1024, system: SYSTEM }
}

/** Refuses a call that does not fit its context. */
function model(contextTokens: number, answer = (call: LongInputCall, _index: number) => `${call.kind} $& text`) {
  const calls: LongInputCall[] = []
  const deps: LongInputDeps = {
    measure: async (texts) => ({ contextTokens, counts: texts.map(countTokens) }),
    async run(call) {
      const needed = countTokens(SYSTEM) + countTokens(call.prompt) + call.maxTokens + FIT_SAFETY_TOKENS
      expect(needed).toBeLessThanOrEqual(contextTokens)
      // `push` returns the new length, so the call is recorded before `answer` runs, and `answer`
      // gets its index from 0.
      return answer(call, calls.push(call) - 1)
    },
  }
  return { calls, deps }
}

test('parts are evened out, so the last is no sliver', () => {
  // Each unit costs 100 with its line break. Greedy packing gives four parts of 21 and a last one
  // of 16; the even limit of about 2,080 gives five of 20.
  const units = Array.from({ length: 100 }, () => ({ tokens: 99 }))
  expect(planParts(units, 2100).map((part) => part.length)).toEqual([20, 20, 20, 20, 20])
})

test('a prompt that fits is sent unchanged, with the thought budget of its context', async () => {
  const { calls, deps } = model(4096)
  const short = input(lines(250))
  expect(await runLongInputEnhance(short, deps)).toMatchObject({ parts: 1, droppedTokens: 0 })
  // 12% of 4,096 is 491.52, rounded down, and below the ceiling of 1,024 that `input` asks for.
  expect(calls).toMatchObject([{ kind: 'final', prompt: short.prompt, thoughtTokens: 491 }])
})

// Three ways to get null: a transcript that is not in the prompt, a context of 0 tokens, and a
// `measure` that rejects.
test('what cannot be measured is left to the caller', async () => {
  const { deps } = model(4096)
  const long = input(lines(3000))
  expect(await runLongInputEnhance({ ...long, transcript: 'other words' }, deps)).toBeNull()
  expect(await runLongInputEnhance(long, model(0).deps)).toBeNull()
  expect(await runLongInputEnhance(long, { ...deps, measure: () => Promise.reject(new Error('gone')) })).toBeNull()
})

test('a context too small for any answer fails before the first call', async () => {
  const { calls, deps } = model(2048)
  // The instructions alone take 1,250 tokens, more than the 779 that a final call has left for its
  // whole prompt, so no room remains for notes.
  await expect(runLongInputEnhance(input(lines(3000), 'x'.repeat(5000)), deps)).rejects.toThrow(
    LocalContextTooSmallError,
  )
  expect(calls).toEqual([])
})

test('parts carry their times into the final prompt, and an empty one counts as dropped', async () => {
  // Index 1 is the second part. Its blank answer gives no block, so the cost of its lines counts
  // as dropped.
  const { calls, deps } = model(9472, (call, index) => (index === 1 ? ' ' : `${call.kind} $& text`))
  const lineStartSeconds = Array.from({ length: 3000 }, (_, index) => index * 4.5)
  const progress: unknown[] = []
  const result = await runLongInputEnhance(
    { ...input(lines(3000)), lineStartSeconds },
    { ...deps, onProgress: (step) => progress.push(step) },
  )
  expect(result).toMatchObject({ text: 'final $& text', parts: 5 })
  expect(result?.droppedTokens).toBeGreaterThan(5000)
  expect(calls[0]?.prompt).toMatch(/^Below is part 1 of 5 \(0:00:00 to 0:4\d:\d\d\)/)
  // The last line starts at 2999 × 4.5 = 13,495.5 seconds, which is 3:44:55. The notes keep their
  // `$&` because `finalPrompt` replaces with a function.
  expect(calls.at(-1)?.prompt).toMatch(
    /^Summarise\.\nNOTE:.*### Part 1 of 5 \(0:00:00.* to 3:44:55\)\npart \$& text\nEnd\.$/s,
  )
  // Five parts and the final call; no merge was needed.
  expect(progress.at(-1)).toEqual({ done: 6, total: 6 })
})

test('long notes are merged until they fit, and notes that never shrink end the work', async () => {
  // Notes of 475 tokens fit a merge four at a time, so each round shrinks the total.
  const { calls, deps } = model(4096, () => 'note '.repeat(380))
  expect(await runLongInputEnhance(input(lines(6000)), deps)).toMatchObject({ droppedTokens: 0 })
  expect(calls.map((call) => call.kind).join(' ')).toMatch(/^(part )+(merge )+final$/)

  // At 1,500 tokens a merge holds just one block and returns as much, so the second round finds
  // the cost no lower and throws.
  const stubborn = model(4096, () => 'note '.repeat(1200))
  await expect(runLongInputEnhance(input(lines(1500)), stubborn.deps)).rejects.toThrow(LocalContextTooSmallError)
})

test.each([
  { transcript: Array.from({ length: 40_000 }, (_, index) => `w${index}`).join(' '), unit: /\bw\d+/g },
  { transcript: '会议记录'.repeat(10_000), unit: /\p{Script=Han}/gu },
])('one endless line reaches the parts whole (%#)', async ({ transcript, unit }) => {
  const { calls, deps } = model(4096)
  await runLongInputEnhance(input(transcript), deps)
  // The units found in all prompts, in call order, must equal those of the transcript. A lost,
  // repeated or split word would show.
  expect(calls.flatMap((call) => call.prompt.match(unit) ?? []).join()).toBe(transcript.match(unit)?.join())
})

test('line starts are given only for the very text of the segments', () => {
  const segments = [
    { start: 0.4, text: 'Hello there.', speaker: 'UNKNOWN' },
    { start: 3, text: '  ' },
    { start: 5.2, text: 'Next point.', speaker: 'A', speakerOverrideLabel: 'B' },
  ]
  // The blank segment gives no line and no time, `UNKNOWN` gives no prefix, and the override label
  // wins over `A`.
  expect(lineStartsFromSegments(segments, 'Hello there.\nB: Next point.')).toEqual([0.4, 5.2])
  expect(lineStartsFromSegments(segments, 'Hello there.\nAlice: Next point.')).toBeNull()
  // The text matches, but it has two lines and only one start time.
  expect(lineStartsFromSegments([{ start: 0, text: 'Two\nlines' }], 'Two\nlines')).toBeNull()
})

/*
 * Checks the progress line, the remaining time and the token rate through their printed English
 * text. Times are plain millisecond numbers and the current moment is handed in, so no clock is
 * faked. The helper builds evenly spaced beats, and the table turns a pause after the last one
 * into that moment.
 */
import { MINUTE, SECOND } from '@shared/time/durations'
import { expect, test } from 'vitest'
import { describeTranscriptionProgress, formatTimeRemaining } from './progress-line'
import { appendTokenSample, formatTokenRate, MAX_TOKEN_SAMPLES, type TokenSample, tokensPerSecond } from './token-rate'

/** One percent for each beat. */
const beats = (count: number, everySeconds: number, from: number) =>
  Array.from({ length: count }, (_, index) => ({ at: index * everySeconds * SECOND, percent: from + index }))

// With ten beats 10 s apart, 9% took 90 s, so the other 50% need 500 s, about 8 min. After a pause
// of 55 s, 445 s remain. Ten beats a minute apart may pause 6 min before they count as stalled,
// while beats every 2 s get the floor of 45 s.
test.each([
  ['before any beat', [], 0, 'Transcribing'],
  ['with too little evidence', beats(3, 1, 10), 2.5, 'Transcribing 12% · 0:04'],
  ['with enough', beats(10, 10, 41), 0, 'Transcribing 50% · about 8 min left'],
  ['between two beats', beats(10, 10, 41), 55, 'Transcribing 50% · about 7 min left'],
  ['when quick beats stop, even at the end', beats(10, 2, 91), 45, 'Transcribing 100% · no progress for 45 s'],
  ['when slow beats pause as long', beats(10, 60, 41), 90, 'Transcribing 50% · about 50 min left'],
  ['when they stop for good', beats(2, 60, 41), 299, 'Transcribing 42% · no progress for 4 min'],
])('the progress line %s', (_, samples, secondsSinceLast, line) => {
  const last = samples.at(-1)
  const now = (last?.at ?? 0) + secondsSinceLast * SECOND
  expect(describeTranscriptionProgress({ label: 'Transcribing', percent: last?.percent, samples, now })).toBe(line)
})

test('a remaining time is no more exact than it can be', () => {
  // From an hour up the figure goes to the nearest ten minutes: 97 becomes 100, and 117 becomes
  // 120, which drops the minutes.
  expect([0.3, 0.8, 21, 97, 117].map((minutes) => formatTimeRemaining(minutes * MINUTE))).toEqual([
    'less than a minute left',
    'about 1 min left',
    'about 20 min left',
    'about 1 h 40 min left',
    'about 2 h left',
  ])
})

test('token samples keep only changes, start anew with a new generation, and stay few', () => {
  const first = [{ at: 0, tokens: 5 }]
  // `toBe` asks for the same array, not an equal one.
  expect(appendTokenSample(first, { at: 1, tokens: 5 })).toBe(first)
  expect(appendTokenSample(first, { at: 1, tokens: Number.NaN })).toBe(first)
  expect(appendTokenSample(first, { at: 1, tokens: 2 })).toEqual([{ at: 1, tokens: 2 }])

  let samples: readonly TokenSample[] = []
  for (let at = 1; at <= MAX_TOKEN_SAMPLES + 15; at++) samples = appendTokenSample(samples, { at, tokens: at })
  expect([samples.length, samples.at(-1)?.at]).toEqual([MAX_TOKEN_SAMPLES, MAX_TOKEN_SAMPLES + 15])
})

test('the rate of a generation that froze collapses', () => {
  const samples = Array.from({ length: 10 }, (_, index) => ({ at: index * 2 * SECOND, tokens: index * 208 }))
  // At 18 s, 1872 tokens over 18 s give 104. After 5 min the window is empty, so the last two
  // samples count: 208 tokens over 284 s.
  const rates = [18 * SECOND, 5 * MINUTE].map((now) => formatTokenRate(tokensPerSecond(samples, now) ?? -1))
  expect(rates).toEqual(['104/sec', '0.7/sec'])
  expect(tokensPerSecond(samples.slice(0, 1), MINUTE)).toBeNull()
})

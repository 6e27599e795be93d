import { expect, test } from 'vitest'
import { stagingTooShortToSummarize } from './too-short'

const SIXTY_WORDS = 'word '.repeat(60)

test.each([
  { durationSeconds: 45, text: SIXTY_WORDS, isTooShort: true },
  { durationSeconds: 600, text: 'only these four words', isTooShort: true },
  { durationSeconds: 600, text: SIXTY_WORDS, isTooShort: false },
  { durationSeconds: 600, text: '会議'.repeat(40), isTooShort: false },
  { end: 45, text: SIXTY_WORDS, isTooShort: true },
  { text: SIXTY_WORDS, isTooShort: false },
])('$durationSeconds s, ending at $end: too short is $isTooShort', ({ durationSeconds, end, text, isTooShort }) => {
  expect(stagingTooShortToSummarize({ durationSeconds, segments: [{ end, text }, null] })).toBe(isTooShort)
})

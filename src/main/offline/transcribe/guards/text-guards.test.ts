import { collapseRepetitions, dropRunawayRepeats } from '@node/speech/repetition'
import { expect, test } from 'vitest'
import { isUnpunctuatedSegment, judgePunctuationRedecode, punctuationPromptFor } from './punctuation'

const LONG = 'We agreed to finish the contract for the website next month.'

test.each([
  ['a word loop', `good ${'morning '.repeat(20)}all`, 'good morning morning morning all'],
  ['a phrase loop', `So. ${'Thank you so much. '.repeat(9)}Bye.`, 'So. Thank you so much. Thank you so much. Bye.'],
  ['a loop without spaces', `${'好的'.repeat(12)}。`, '好的好的。'],
  ['a long sentence five later', `${LONG} A. B. C. D. ${LONG}`, `${LONG} A. B. C. D.`],
])('%s is collapsed', (_, text, collapsed) => {
  expect(collapseRepetitions(text)).toBe(collapsed)
})

test.each([
  'No, no, no, no, that is 1,000,000,000,000 too many.',
  `${LONG} A. B. C. D. E. ${LONG}`,
  `${LONG.slice(1)} ${LONG.slice(1)}`,
])('what people say stays: %s', (text) => {
  expect(collapseRepetitions(text)).toBe(text)
})

test('a live run of one word is cut, counting what was committed', () => {
  const words = (text: string) => text.split(' ').map((text) => ({ text }))
  expect(dropRunawayRepeats(words('oh No, no'), words('no – no no NO. yes no'))).toEqual({
    kept: words('no – no yes no'),
    dropped: words('no NO.'),
  })
})

const BARE = 'wir treffen uns morgen um neun und sprechen dann über den neuen plan'
const MENDED = 'Wir treffen uns morgen um neun und sprechen dann über den neuen Plan.'

test('only a long text without marks and capitals is unpunctuated', () => {
  const texts = [BARE, `${BARE}.`, MENDED.slice(0, -1), 'ja genau']
  expect(texts.map(isUnpunctuatedSegment)).toEqual([true, false, false, false])
  expect(['de-AT', 'NL', 'en', 'auto'].map((code) => punctuationPromptFor(code) !== null)).toEqual([
    true,
    true,
    false,
    false,
  ])
})

test.each([
  [MENDED, undefined],
  ['…', 'empty'],
  [BARE, 'still_unpunctuated'],
  ['Wir treffen uns morgen.', 'lost_words'],
  [`${MENDED} Und noch viel mehr.`, 'extra_words'],
  [`Hallo, willkommen. ${MENDED}`, 'prompt_echo'],
])('a second decode "%s" is judged %s', (after, reason) => {
  expect(judgePunctuationRedecode([BARE], [after], punctuationPromptFor('de') ?? '')).toEqual({ ok: !reason, reason })
})

/*
 * Checks the choice of a target language, the reading of the session's answer and the lines added
 * to the captions, all through pure functions without a session or a socket.
 */
import { expect, test } from 'vitest'
import { withCaptionTranslations } from './captions'
import { pickTranslationTarget } from './languages'
import { readCloudTranslationAnswer } from './state'

// 'FR-ca' is cut to 'fr'. In the second case the saved 'fr' is the spoken language, so 'nb' wins
// as 'no'. In the last each wish is the spoken 'en', which leaves the first language offered.
test.each([
  [{ captionLanguage: 'en', saved: 'FR-ca', uiLanguage: 'de' }, 'fr'],
  [{ captionLanguage: 'fr', saved: 'fr', uiLanguage: 'nb' }, 'no'],
  [{ captionLanguage: 'multi', saved: 'xx' }, 'en'],
  [{ captionLanguage: 'en_US', saved: 'en', uiLanguage: 'en' }, 'es'],
])('%j translates to %s', (inputs, target) => {
  expect(pickTranslationTarget(inputs)).toBe(target)
})

test.each([
  [{ available: true, target: '' }, null],
  ['yes', null],
  [
    { available: false, reason: 'weather' },
    { available: false, reason: 'error' },
  ],
])('the answer %j reads as %j', (raw, answer) => {
  expect(readCloudTranslationAnswer(raw)).toEqual(answer)
})

test('a translated line under a spoken one is no turn of its own', () => {
  const spoken = { text: 'Good morning', speaker: 'A', turnOrder: 0 }
  expect(withCaptionTranslations([spoken], { 0: 'Bonjour' }, 'under')).toEqual([
    spoken,
    { text: 'Bonjour', speaker: 'A', lineId: 'o:0:tr' },
  ])
})

/*
 * Follows a language code from raw text to what the person sees: normalizing, the picker's groups,
 * an account's extra languages, the suggestion and the parsing of the cloud's reply. Most
 * expectations rest on the built-in table, so a change to its rows, their order or their tiers can
 * break tests here.
 */
import { LIVE_LANGUAGES, normalizeLiveLanguageCode } from '@shared/text/live-languages'
import { expect, test } from 'vitest'
import { toLiveSonioxCodes, withExtraLiveLanguages } from './extras'
import { liveLanguageGroups, liveLanguageView } from './picker'
import { parseLiveLanguagesResponse } from './requests'
import { type LanguageHints, suggestLiveLanguage } from './suggestion'

// "EN-us" loses its region while "de-CH" keeps it with an underscore. The word "constructor" is a
// name that plain objects inherit, and must not pass for a code.
test.each([
  [' EN-us ', 'en'],
  ['de-CH', 'de_ch'],
  ['nb_NO', 'no'],
  ['auto', 'multi'],
  ['auto_en', null],
  ['en_abcdefghijklmn', null],
  ['en us', null],
  ['constructor', null],
  [7, null],
])('the language %j has the code %s', (raw, code) => {
  expect(normalizeLiveLanguageCode(raw)).toBe(code)
})

test('the picker offers automatic detection, the live languages and the rest', () => {
  const [auto, live, recordOnly] = liveLanguageGroups(LIVE_LANGUAGES, 'en')
  expect(auto).toEqual({ label: '', options: [{ value: 'multi', label: 'Auto-detect' }] })
  expect([live?.label, live?.options.length, recordOnly?.label]).toEqual(['Live', 21, 'Record & process only'])
  expect(live?.options.slice(0, 7).map(({ value }) => value)).toEqual(['en', 'es', 'fr', 'de', 'it', 'pt', 'nl'])
  expect(['multi', 'ja', 'id'].map((code) => liveLanguageView(code).canStartLive)).toEqual([true, true, false])
  // The built-in table has "id" as record-only. The account's codes make it startable without a
  // changed table, and "ID" shows that they are normalized first.
  expect(liveLanguageView('id', LIVE_LANGUAGES, 'de', toLiveSonioxCodes(['ID']))).toMatchObject({
    name: 'Indonesisch',
    canStartLive: true,
  })
})

test("an account's extra language follows the standard ones, and is suggested to those who speak it", () => {
  const table = withExtraLiveLanguages(LIVE_LANGUAGES, ['id', 'en', 'nonsense'])
  expect(table).toHaveLength(LIVE_LANGUAGES.length)
  // The last standard row among the others is at index 5, so the extra one goes in at 6. It is
  // moved, not copied, which is why the length stays the same.
  expect(table[6]).toEqual({ code: 'id', name: 'Indonesian', live: 'standard', sonioxOnly: true })
  expect(suggestLiveLanguage({ systemLocale: 'id-ID', uiLanguage: 'en' }, table)).toBe('id')
  // Both languages are live already, so nothing is added and the very same table comes back.
  expect(withExtraLiveLanguages(LIVE_LANGUAGES, ['en', 'nl'])).toBe(LIVE_LANGUAGES)
})

// A stored "id" wins although it is record-only, but as the last live language it is passed over.
// With the profile at "en", the system's "nl" is never reached, and the interface language "fr"
// decides.
test.each<[LanguageHints, string]>([
  [{ storedDefault: 'id', lastLiveLanguage: 'fr' }, 'id'],
  [{ storedDefault: 'auto', lastLiveLanguage: 'fr', profileLanguage: 'nl' }, 'fr'],
  [{ lastLiveLanguage: 'multi', profileLanguage: 'nl' }, 'multi'],
  [{ lastLiveLanguage: 'id', uiLanguage: 'de' }, 'de'],
  [{ profileLanguage: ' ', systemLanguages: ['xx', 'cs-CZ'], uiLanguage: 'en' }, 'cs'],
  [{ profileLanguage: 'en', systemLocale: 'nl', uiLanguage: 'fr' }, 'fr'],
  [{ profileLanguage: 'en', uiLanguage: 'id' }, 'multi'],
])('%j suggests %s', (hints, code) => {
  expect(suggestLiveLanguage(hints)).toBe(code)
})

test("the cloud's table counts without its broken rows", () => {
  const english = { code: 'en', name: 'English', live: 'standard' }
  const broken = [null, { code: 'bad', name: 'Bad', live: 'sometimes' }]
  expect(parseLiveLanguagesResponse({ languages: [english, ...broken] })).toEqual([english])
  // Null, not an empty table, lets callers fall back to the built-in one with `??`.
  expect([{ languages: broken }, null].map(parseLiveLanguagesResponse)).toEqual([null, null])
})

import { expect, test } from 'vitest'
import { pickUiLanguage, uiLanguageFromTag } from './languages'
import { languageName, listNames, pickerOrder } from './names'

test.each([
  [{ account: 'es', device: 'pt', system: 'id-ID' }, 'es', 'account'],
  [{ account: 'cs', device: 'pt', system: 'es' }, 'pt', 'device'],
  [{ account: null, device: 'auto', system: 'es-MX' }, 'es', 'system'],
  [{ account: 'pt-BR', device: 'es-ES', system: 'he' }, 'en', 'default'],
  [{}, 'en', 'default'],
])('%j gives %s from the %s', (inputs, language, source) => {
  expect(pickUiLanguage(inputs)).toEqual({ language, source })
})

test('a system tag counts by its first part, and never as a neighbouring language', () => {
  expect(['pt-PT', 'in-ID', 'fr_CA', 'EN-us', 'no', 'nn-NO'].map(uiLanguageFromTag)).toEqual([
    'pt',
    'id',
    'fr',
    'en',
    'nb',
    'nb',
  ])
  for (const tag of ['ca-ES', 'fa', '', '  ', undefined]) expect(uiLanguageFromTag(tag)).toBeNull()
})

test('languages are named by the locale, and in English where it cannot', () => {
  expect(languageName('nl', 'Dutch', 'title', 'pt')).toBe('Holandês')
  expect(languageName('nl', 'Dutch', 'sentence', 'pt')).toBe('holandês')
  expect(languageName('ak_tw', 'Twi', 'title', 'de')).not.toContain('Taiwan')
  expect(languageName('xyz', 'Nowhere', 'title', 'de')).toBe('Nowhere')
  expect(languageName('not a tag', 'Nowhere', 'title', 'de')).toBe('Nowhere')
})

test('names are joined and ordered for people', () => {
  expect([[], ['A'], ['A', 'B'], ['A', 'B', 'C']].map((names) => listNames(names))).toEqual([
    '',
    'A',
    'A and B',
    'A, B and C',
  ])
  expect(listNames(['A', 'B', 'C'], 'de')).toBe('A, B und C')
  expect(pickerOrder(['ja', 'fi', 'ru', 'de', 'en', 'id'])).toEqual(['en', 'id', 'de', 'fi', 'ru', 'ja'])
})

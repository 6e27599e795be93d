import { launchValues } from '@renderer/lib/desktop'
import { expect, onTestFinished, test } from 'vitest'
import { pickUiLanguage } from './languages'
import { readSystemLanguage } from './system-language'

test.each([
  { systemLanguages: ['pt-BR'], language: 'pt' },
  { systemLanguages: ['cs-CZ', 'de-DE', 'en-US'], language: 'de' },
  { systemLanguages: ['cs-CZ'], language: 'en' },
])('a system that prefers $systemLanguages gets $language', ({ systemLanguages, language }) => {
  const before = { ...launchValues }
  onTestFinished(() => void Object.assign(launchValues, before))
  Object.assign(launchValues, { systemLanguages })
  expect(pickUiLanguage({ system: readSystemLanguage() }).language).toBe(language)
})

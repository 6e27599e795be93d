import { mainStrings } from '@bridge/namespaces/main-strings'
import { settings } from '@bridge/namespaces/settings'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render, renderHook } from '@test/pages/render'
import { beforeEach, expect, test, vi } from 'vitest'
import { catalogueSources } from './catalogues'
import { commonWords } from './common-words'
import { defineWords } from './define'
import { createTranslator, getT, getUiLanguage, initUiLanguage, loadUiLanguage, slot, useT, withNodes } from './index'
import { usePublishMainStrings } from './main-strings'
import { languageStore, setAccountUiLanguage, setUiLanguageAccountUser, setUiLanguageChoice } from './runtime'

const root = document.documentElement
const pushChoice = (value: string) => fakeDesktop.push(settings.onSettingsChanged, { key: 'ui_language', value })

beforeEach(async () => {
  await initUiLanguage()
  catalogueSources.clear()
  languageStore.setState(languageStore.getInitialState())
})

test('words, language and direction of the document switch together when the catalogue arrives', async () => {
  catalogueSources.set('ar', async () => ({ 'common.cancel': 'إلغاء' }))
  const { result } = renderHook(() => useT(commonWords))

  const stored = setUiLanguageChoice('ar')
  expect([getUiLanguage(), getT(commonWords).t('cancel'), root.lang]).toEqual(['ar', 'Cancel', 'en'])
  await stored
  await expect.poll(() => result.current.t('cancel')).toBe('إلغاء')
  expect([root.lang, root.dir, fakeDesktop.settings.ui_language]).toEqual(['ar', 'rtl', 'ar'])

  await setUiLanguageChoice('fi')
  expect([getT(commonWords).t('cancel'), root.lang, root.getAttribute('dir')]).toEqual(['Cancel', 'en', null])
})

test('a catalogue is fetched once at a time, again after a failure, and its faults harm nothing', async () => {
  const catalogue = { 'common.cancel': 'Cancelar', 'common.close': '{Fechar', 'common.confirm': 7 }
  const source = vi.fn().mockRejectedValueOnce(new Error('cut')).mockResolvedValue(catalogue)
  catalogueSources.set('pt', source)

  await Promise.all([setUiLanguageChoice('pt'), loadUiLanguage('pt')])
  expect([source.mock.calls.length, root.lang]).toEqual([1, 'en'])

  await loadUiLanguage('pt')
  const { t, locale } = getT(commonWords)
  expect([locale, t('cancel'), t('close'), t('confirm'), t('dismiss')]).toEqual([
    'pt-BR',
    'Cancelar',
    '{Fechar',
    'Confirm',
    'Dismiss',
  ])
})

test('a message that the catalogue lacks keeps its English plurals', async () => {
  const message = '{count, plural, one {# recording} other {# recordings}}'
  const words = defineWords('test', { missing: message, translated: message })
  catalogueSources.set('ja', async () => ({ 'test.translated': '{count, plural, one {unused} other {#件}}' }))
  await loadUiLanguage('ja')

  const { t } = createTranslator(words, 'ja')
  expect([t('missing', { count: 1 }), t('translated', { count: 1 })]).toEqual(['1 recording', '1件'])
})

test("a pick in another window goes before the account's language, which no other user inherits", () => {
  setUiLanguageAccountUser('mara')
  setAccountUiLanguage('es')
  pushChoice('pt')
  expect(getUiLanguage()).toBe('pt')

  setAccountUiLanguage('es')
  setUiLanguageAccountUser('jonas')
  expect(getUiLanguage()).toBe('pt')

  pushChoice('\u0000 damaged')
  expect(getUiLanguage()).toBe('en')
})

test('other windows and the next start know the language of the account, and a later pick', async () => {
  const inAnotherWindow = () => {
    const state = languageStore.getState()
    languageStore.setState(languageStore.getInitialState())
    window.dispatchEvent(new StorageEvent('storage', { key: null }))
    const language = getUiLanguage()
    languageStore.setState(state)
    return language
  }
  setUiLanguageAccountUser('mara')
  setAccountUiLanguage('es')
  expect(inAnotherWindow()).toBe('es')
  await setUiLanguageChoice('fr')
  expect(inAnotherWindow()).toBe('fr')
  await setUiLanguageChoice('auto')
  expect(inAnotherWindow()).toBe('en')

  setAccountUiLanguage('es')
  setUiLanguageAccountUser('jonas')
  expect(inAnotherWindow()).toBe('en')
})

test('a pick that cannot be stored is taken back', async () => {
  await setUiLanguageChoice('fr')
  fakeDesktop.handle(settings.set, () => Promise.reject(new Error('disk full')))
  await expect(setUiLanguageChoice('it')).rejects.toThrow('disk full')
  expect(getUiLanguage()).toBe('fr')
})

test('the main process gets its texts in the language, with their places for values left open', async () => {
  catalogueSources.set('de', async () => ({ 'mainProcess.timeInMinutes': 'noch {count} Min.' }))
  renderHook(usePublishMainStrings)
  await setUiLanguageChoice('de')
  await expect
    .poll(() => fakeDesktop.callsOf(mainStrings.publish).at(-1)?.[0])
    .toMatchObject({ locale: 'de', strings: { timeInMinutes: 'noch {count} Min.' } })
})

test('an element takes its place in a translated sentence', () => {
  const words = defineWords('test', { ready: 'Version {version} is ready.' })
  const sentence = getT(words).t('ready', { version: slot('number') })
  expect(render(withNodes(sentence, { number: <b>2</b> })).container.innerHTML).toBe('Version <b>2</b> is ready.')
})

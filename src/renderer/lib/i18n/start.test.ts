import { settings } from '@bridge/namespaces/settings'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test } from 'vitest'
import { getUiLanguage, initUiLanguage, setUiLanguageChoice } from './runtime'

// The runtime starts once per page, so this test needs a file of its own.
test('a pick made while the stored choice is being read wins over it', async () => {
  fakeDesktop.settings.ui_language = 'pt'
  fakeDesktop.handle(settings.set, () => {})
  await Promise.all([initUiLanguage(), setUiLanguageChoice('fr')])
  expect(getUiLanguage()).toBe('fr')
})

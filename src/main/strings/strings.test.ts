import { setMainWindow } from '@main/window/main-window'
import { DEFAULT_MAIN_STRINGS } from '@shared/main-strings'
import { MINUTE } from '@shared/time/durations'
import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test } from 'vitest'
import { countedMainText, formatStartsIn, getMainStringsLocale, mainText, setMainStrings } from '.'
import { restoreMainStrings, serveMainStrings } from './published'

test("the main window's words are there at the next start; another window's never are", async () => {
  const shell = installFakeShell()
  openTestDatabase()
  const [main, other] = [shell.openWindow(), shell.openWindow()]
  setMainWindow(main)
  serveMainStrings()

  const strings = { noUpdatesMessage: '{version} ist aktuell', dialogCancel: '   ', allFiles: 'x'.repeat(501) }
  await main.page.call('main-strings:publish', { locale: 'de-AT', strings })
  await other.page.call('main-strings:publish', { locale: 'fr', strings: {} })
  await main.page.call('main-strings:publish', { locale: 'fr' })
  setMainStrings({ locale: 'en', strings: {} })
  restoreMainStrings()

  expect(getMainStringsLocale()).toBe('de-AT')
  expect(mainText('noUpdatesMessage', { version: '$& {version}' })).toBe('$& {version} ist aktuell')
  expect([mainText('dialogCancel'), mainText('allFiles')]).toEqual(['Cancel', 'All files'])

  await main.page.call('main-strings:publish', { locale: 'german', strings })
  expect(getMainStringsLocale()).toBe('en')
})

test.each([
  [-5, 'now'],
  [0.33, 'now'],
  [0.5, 'in 1 min'],
  [59.6, 'in 1 h'],
  [61, 'in 1 h 1 min'],
])('an event %d minutes ahead starts "%s"', (minutes, text) => {
  expect(formatStartsIn(minutes * MINUTE, 0, DEFAULT_MAIN_STRINGS)).toBe(text)
})

test.each([
  [1, 'Repairing your library: 1 entry saved'],
  [1200, 'Repairing your library: 1,200 entries saved'],
])('the splash counts %d repaired rows with English plurals where it has no translation', (count, text) => {
  expect(countedMainText('splashRepairing', count, DEFAULT_MAIN_STRINGS, 'ja')).toBe(text)
})

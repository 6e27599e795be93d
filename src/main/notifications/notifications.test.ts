/*
 * Tests notifications from a page's call to what the fake shell shows, and the preferences file on
 * its own against real temporary folders. The file tests build a second instance, or make the path
 * unusable, to tell what was stored from what is only in memory.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { nav } from '@bridge/namespaces/nav'
import { notifications } from '@bridge/namespaces/notifications'
import { setMainWindow } from '@main/window/main-window'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { NotificationPreferencesFile, startNotifications } from '.'

/**
 * Written out again instead of imported, so that a changed default makes these tests fail.
 */
const DEFAULTS = { recordingSaved: true, uploadComplete: true, updateAvailable: true, soundEnabled: false }

test('a kind that is switched off is not shown, and a click brings the window back at its route', async () => {
  const shell = installFakeShell()
  const window = shell.openWindow()
  const { page } = window
  setMainWindow(window)
  startNotifications()

  await page.call(notifications.show.channel, 'First upload', '', { type: 'uploadComplete' })
  // Sound is switched on in the same call, which is why the last notification is expected with
  // silent false and the first with silent true.
  await page.call(notifications.setPrefs.channel, { uploadComplete: false, soundEnabled: true })
  await page.call(notifications.show.channel, 'Second upload', '', { type: 'uploadComplete' })
  await page.call(notifications.show.channel, 'Saved', 'Weekly sync', { navigate: '/transcripts/abc123' })
  const { shown } = shell.notifications
  // Three were requested and two arrive: the second upload is held back, while Saved has no type
  // and passes.
  expect(shown).toMatchObject([
    { title: 'First upload', silent: true },
    { title: 'Saved', body: 'Weekly sync', silent: false },
  ])

  // Minimized first, so that the click has to restore the window as well as open the route.
  window.minimize()
  shown[1]?.onClick?.()
  expect([window.isMinimized(), page.pushed(nav.onNavigateTo.channel)]).toEqual([false, [['/transcripts/abc123']]])
})

// The three contents fail in different ways: JSON that does not parse, valid JSON that is not an
// object, and an object whose value has the wrong type.
test.each([
  { file: 'cut short', content: '{"soundEnabled": tr' },
  { file: 'a list', content: '[false]' },
  { file: 'of wrong values', content: '{"recordingSaved": "no", "other": true}' },
])('preferences that are $file read as the defaults, and a change outlives the run', ({ content }) => {
  const path = join(temporaryFolder(), 'preferences.json')
  writeFileSync(path, content)
  const preferences = new NotificationPreferencesFile(path)
  // Writes to the returned copy; the defaults expected next show that the preferences themselves
  // did not change.
  preferences.getPrefs().recordingSaved = false
  expect(preferences.getPrefs()).toEqual(DEFAULTS)

  preferences.setPrefs({ uploadComplete: false })
  // A new instance has nothing but the file to go by, so this proves that the change was stored.
  expect(new NotificationPreferencesFile(path).getPrefs()).toEqual({ ...DEFAULTS, uploadComplete: false })
})

test('preferences that cannot be written still hold for this run', () => {
  const path = join(temporaryFolder(), 'preferences.json')
  // A folder at the file's path makes reading and writing fail, whatever rights the user has.
  mkdirSync(path)
  const preferences = new NotificationPreferencesFile(path)
  preferences.setPrefs({ soundEnabled: true })
  expect(preferences.getPrefs()).toEqual({ ...DEFAULTS, soundEnabled: true })
})

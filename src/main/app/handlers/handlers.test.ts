/*
 * Drives the settings and system handlers as a page would, by channel name through a fake shell,
 * and checks what comes back, what is stored and what other windows hear. Each test starts with a
 * new shell, an open test database and the settings handlers; the system handlers are served only
 * where a test needs them.
 */
import { rmSync } from 'node:fs'
import { closeDatabase } from '@main/database/connection'
import { getSetting, setSetting } from '@main/database/settings'
import { getUserDataDir } from '@main/shell'
import type { FakePage, FakeShell } from '@shell/fake'
import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { beforeEach, expect, test } from 'vitest'
import { chooseProfile } from '../environment/profile'
import { registerWithSystem } from '../registration'
import { serveSettings, serveSystem } from '.'

let shell: FakeShell
let page: FakePage

beforeEach(() => {
  shell = installFakeShell()
  page = shell.openWindow().page
  openTestDatabase()
  serveSettings()
})

// Three writes are tried: 'de' is stored, the object fails the string check, and 'fr' finds the
// database closed. The second window must hear of the first write alone.
test('a setting reaches every window, and one that was not stored is not reported as stored', async () => {
  const other = shell.openWindow().page
  await page.call('settings:set', 'ui_language', 'de')
  await expect(page.call('settings:set', 'ui_language', { code: 'fr' })).rejects.toThrow()
  closeDatabase()
  await expect(page.call('settings:set', 'ui_language', 'fr')).rejects.toThrow()
  expect(other.pushed('settings:changed')).toEqual([[{ key: 'ui_language', value: 'de' }]])
})

test.each(['cached_auth_token', 'cached_auth_token_expiry', 'last_online_at', 'db_recovery_notice'] as const)(
  'a page can neither read nor write %s',
  async (key) => {
    // Written directly to the database, past the check on pages, so that there is a value which
    // get-all could leak and the refused write could overwrite.
    setSetting(key, '1')
    await expect(page.call('settings:set', key, '2')).rejects.toThrow()
    expect(await page.call('settings:get-all')).not.toHaveProperty(key)
    expect(getSetting(key)).toBe('1')
  },
)

test.each([true, false])('only an installed copy registers with the system: %s', async (isPackaged) => {
  // Set before registerWithSystem runs, because that returns at once for an unpackaged copy, even
  // with the startup setting on.
  shell.app.isPackaged = isPackaged
  setSetting('launch_on_startup', 'true')
  registerWithSystem()
  expect(shell.registration).toMatchObject({ opensAtLogin: isPackaged, schemes: isPackaged ? ['quorvel'] : [] })
})

test('the choice of hardware acceleration waits for the next launch, and is never shown unless saved', async () => {
  // The `true` here is what the launch started with, so enabledThisSession stays true below while
  // the saved choice turns to false.
  serveSystem({ profile: chooseProfile(getUserDataDir()), hardwareAcceleration: true })
  shell.app.gpuInfo.featureStatus.gpu_compositing = 'disabled_software'
  const choose = (enabled: unknown) => page.call('system:set-hardware-acceleration', enabled)

  await expect(choose('true')).rejects.toThrow('enabled must be a boolean')
  expect(await choose(false)).toMatchObject({ enabled: false, enabledThisSession: true, gpuInUse: 'software' })
  expect(await choose(true)).toMatchObject({ enabled: true })
  // Without the profile folder the choice cannot be saved, and the page must get an error instead
  // of a state that would be lost.
  rmSync(getUserDataDir(), { recursive: true })
  await expect(choose(false)).rejects.toThrow()
})

import { touchLastOnline } from '@main/cloud/last-online'
import { closeDatabase } from '@main/database/connection'
import { getSetting, setSetting } from '@main/database/settings'
import { DAY, HOUR } from '@shared/time/durations'
import type { FakeShell } from '@shell/fake'
import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { beforeEach, expect, test, vi } from 'vitest'
import { getOfflineAuthState } from './offline-grace'
import { CACHED_TOKEN_KEY, cacheToken, clearCachedToken, getCachedToken } from './token-cache'

const NOW = 100 * DAY

let shell: FakeShell

beforeEach(() => {
  shell = installFakeShell()
  openTestDatabase()
})

test.each([
  { name: 'two and a half days offline', mayUseGrace: true, daysRemaining: 4 },
  { name: 'ten days offline, however fresh the token', lastOnline: NOW - 10 * DAY, daysRemaining: -3 },
  { name: 'never online', lastOnline: 0, daysRemaining: 0 },
  { name: 'an expired token', expiresAt: NOW, daysRemaining: 4 },
  { name: 'a token without an expiry', expiresAt: null, mayUseGrace: true, daysRemaining: 4 },
  { name: 'no keyring', spoil: () => shell.setSupported('secrets', false), daysRemaining: 4 },
  { name: 'a damaged token', spoil: () => setSetting(CACHED_TOKEN_KEY, 'junk'), daysRemaining: 4 },
  {
    name: 'damaged days',
    spoil: () => setSetting('offline_auth_grace_days', 'many' as never),
    mayUseGrace: true,
    daysRemaining: 4,
  },
  { name: 'no database', spoil: closeDatabase, daysRemaining: 0 },
])('grace with $name', async ({ lastOnline = NOW - 2.5 * DAY, expiresAt = NOW + HOUR, spoil, ...expected }) => {
  touchLastOnline(lastOnline)
  await cacheToken('token', expiresAt)
  spoil?.()
  const { mayUseGrace = false, daysRemaining } = expected
  expect(await getOfflineAuthState(NOW)).toMatchObject({ mayUseGrace, daysRemaining })
})

test('without a keyring nothing is written', async () => {
  shell.setSupported('secrets', false)
  await cacheToken('token', null)
  expect(getSetting(CACHED_TOKEN_KEY)).toBeFalsy()
})

test.each([
  { slow: 'write', later: 'a newer token', token: 'new' },
  { slow: 'write', later: 'a sign-out', token: undefined },
  { slow: 're-encryption', later: 'a newer token', token: 'new' },
])('a slow $slow does not undo $later', async ({ slow, token }) => {
  await cacheToken('old', null)
  const { encrypt } = shell.secrets
  let finish: (() => void) | undefined
  vi.spyOn(shell.secrets, 'encrypt').mockImplementationOnce(
    (text) =>
      new Promise((resolve) => {
        finish = () => resolve(encrypt(text))
      }),
  )
  shell.secrets.shouldReEncrypt = true
  const slowWork = slow === 'write' ? cacheToken('old', null) : getCachedToken()
  await expect.poll(() => finish).toBeDefined()

  if (token) await cacheToken(token, null)
  else clearCachedToken()
  finish?.()
  await slowWork
  expect((await getCachedToken())?.token).toBe(token)
})

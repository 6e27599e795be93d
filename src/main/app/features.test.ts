import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { startCloud } from '@main/cloud/start'
import { DATABASE_FILE_NAME, isDatabaseUnavailable } from '@main/database/connection'
import { setQuitting } from '@main/lifecycle'
import { getUserDataDir } from '@main/shell'
import { declaredCalls } from '@test/fixtures/bridge-contract'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test } from 'vitest'
import { Areas } from './areas'
import { chooseProfile } from './environment/profile'
import { startFeatures } from './features'

test.each([
  { name: 'with', hasDatabase: true },
  { name: 'without', hasDatabase: false },
])('a start $name a database serves every call of the contract that is not planned', async ({ hasDatabase }) => {
  const shell = installFakeShell()
  if (!hasDatabase) mkdirSync(join(getUserDataDir(), DATABASE_FILE_NAME))
  const areas = new Areas()
  const failures: unknown[] = []
  areas.on('failed', (_name, error) => failures.push(error))
  onTestFinished(async () => {
    setQuitting(true)
    shell.app.quit()
    await areas.stop()
    setQuitting(false)
  })

  await startFeatures(
    areas,
    { profile: chooseProfile(getUserDataDir()), hardwareAcceleration: true },
    { cloud: startCloud('http://localhost:1'), splash: Promise.resolve() },
    () => {},
  )

  // Only a copy that can update itself serves the updater's calls: that is how a page tells.
  const promised = declaredCalls
    .filter(({ isServed, channel }) => isServed && !channel.startsWith('update:'))
    .map(({ channel }) => channel)
  expect([...shell.pages.handlers.keys()].sort()).toEqual(promised.sort())
  expect(shell.pages.launchValues).toMatchObject({ systemLanguages: shell.app.getPreferredLanguages() })
  expect(failures).toEqual([])
  expect(isDatabaseUnavailable()).toBe(!hasDatabase)
})

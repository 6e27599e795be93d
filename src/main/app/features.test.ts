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
  { name: 'with', hasDatabase: true, unavailable: [] },
  {
    name: 'without',
    hasDatabase: false,
    unavailable: [
      'offline/llm/queue',
      'offline/enrich',
      'offline/jobs/local-work',
      'offline/post-processing',
      'offline/jobs',
      'offline/live-session',
      'offline/editing/redo',
      'sync/improve',
      'sync/outbound',
      'sync/extras',
      'cache/prompts',
    ],
  },
])('a start $name a database serves every call of the contract', async (start) => {
  const { hasDatabase, unavailable } = start
  const shell = installFakeShell()
  if (!hasDatabase) mkdirSync(join(getUserDataDir(), DATABASE_FILE_NAME))
  const areas = new Areas()
  const failures: string[] = []
  areas.on('failed', (name) => failures.push(name))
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
  const promised = declaredCalls.map(({ channel }) => channel).filter((channel) => !channel.startsWith('update:'))
  expect([...shell.pages.handlers.keys()].sort()).toEqual(promised.sort())
  expect(shell.pages.launchValues).toMatchObject({ systemLanguages: shell.app.getPreferredLanguages() })
  expect(failures).toEqual(unavailable)
  expect(isDatabaseUnavailable()).toBe(!hasDatabase)
  if (hasDatabase) return
  const explained = { ok: false, error: expect.stringMatching(/Restart Quorvel.*unable to open database file/) }
  for (const channel of ['offline:hub:transcribe-file', 'offline:llm:run', 'offline:auto-enrich:rerun']) {
    expect(await shell.pages.handlers.get(channel)?.(undefined as never)).toMatchObject(explained)
  }
})

import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { createRegistration } from './registration'

function setUp(command: string[]) {
  const env = { HOME: temporaryFolder(), PATH: process.env.PATH }
  const app = { name: 'Quorvel Desktop', platform: 'linux' as const, command, getFolder: () => '/opt/resources' }
  return { env, registration: createRegistration(app, env) }
}

test('opening at log-in is an entry that quotes its command, and goes again', async () => {
  const { env, registration } = setUp(['/usr/bin/node', '/home/ada/100% "my" $apps/quorvel.mjs'])
  const entry = join(env.HOME, '.config/autostart/quorvel-desktop.desktop')

  await registration.setOpenAtLogin(true)
  expect(readFileSync(entry, 'utf8').split('\n')).toContain(
    String.raw`Exec=/usr/bin/node "/home/ada/100%% \\"my\\" \\$apps/quorvel.mjs"`,
  )
  await registration.setOpenAtLogin(false)
  await registration.setOpenAtLogin(false)
  expect(existsSync(entry)).toBe(false)
})

test('the system hands links of our scheme to our command', async () => {
  const { env, registration } = setUp(['/bin/echo', 'started'])
  await registration.setAsHandlerOf('quorvel')
  const output = execFileSync('xdg-open', ['quorvel://record'], { env: { ...env, DISPLAY: ':987' }, encoding: 'utf8' })
  expect(output).toBe('started quorvel://record\n')
})

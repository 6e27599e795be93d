import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { findProfileProblem } from './profile'
import { relaunchOnceForUserDataDir, USERDATA_RETRY_FLAG } from './relaunch-once'

test.each([
  { name: 'an installed copy', isPackaged: true, argv: ['quorvel://record'], relaunches: true },
  { name: 'the relaunched copy', isPackaged: true, argv: [USERDATA_RETRY_FLAG], relaunches: false },
  { name: 'a development run', isPackaged: false, argv: [], relaunches: false },
])('$name that cannot create its data folder relaunches: $relaunches', ({ isPackaged, argv, relaunches }) => {
  const { app } = installFakeShell()
  const file = join(temporaryFolder(), 'file')
  writeFileSync(file, '')
  Object.assign(app, { isPackaged, argv })
  app.setFolder('userData', join(file, 'Quorvel'))

  expect(relaunchOnceForUserDataDir(new Error('no browser'))).toBe(false)
  relaunchOnceForUserDataDir(findProfileProblem())
  expect(app.hasQuit).toBe(relaunches)
  expect(app.relaunchCommand).toEqual(relaunches ? [...app.command, ...argv, USERDATA_RETRY_FLAG] : null)
})

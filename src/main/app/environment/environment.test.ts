import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { describe, expect, test } from 'vitest'
import { detectWindowsElevation } from './elevation'
import { chooseProfile, migrateUserDataFolder } from './profile'

function putFile(path: string, content = ''): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content, { mode: 0o755 })
}

describe('the folder of an earlier build', () => {
  test.each([
    { files: [], result: 'noop_neither_exists', after: [] },
    { files: ['new/db'], result: 'noop_only_current', after: ['new', 'new/db'] },
    { files: ['old/db'], result: 'moved', after: ['new', 'new/db'] },
    { files: ['old/db'], empty: 'new', result: 'moved', after: ['new', 'new/db'] },
    { files: ['old/a', 'new/b'], result: 'skipped_both_exist', after: ['new', 'new/b', 'old', 'old/a'] },
    { files: ['old'], result: 'error', after: ['old'] },
    { files: ['x/old/db'], legacy: 'x/old', result: 'skipped_path_unsafe', after: ['x', 'x/old', 'x/old/db'] },
  ])('$files gives $result', ({ files, empty, legacy = 'old', result, after }) => {
    const appDataDir = temporaryFolder()
    for (const file of files) putFile(join(appDataDir, file))
    if (empty) mkdirSync(join(appDataDir, empty))
    const folders = { appDataDir, legacyDir: join(appDataDir, legacy), currentDir: join(appDataDir, 'new') }
    expect(migrateUserDataFolder(folders).result).toBe(result)
    expect(readdirSync(appDataDir, { recursive: true }).sort()).toEqual(after)
  })

  test.each([
    { isPackaged: true, named: undefined, folder: 'user-data', isAdopted: true },
    { isPackaged: false, named: undefined, folder: 'user-data-dev', isAdopted: false },
    { isPackaged: false, named: 'mine', folder: 'mine', isAdopted: false },
    { isPackaged: true, named: 'mine', folder: 'mine', isAdopted: false },
  ])('packaged $isPackaged, named $named: the profile is $folder', ({ isPackaged, named, folder, isAdopted }) => {
    const { app } = installFakeShell()
    const root = app.getFolder('appData')
    app.isPackaged = isPackaged
    putFile(join(root, 'quorvel-desktop', 'quorvel.db'))
    expect(chooseProfile(named && join(root, named)).userDataPath).toBe(join(root, folder))
    expect(readdirSync(root).includes('quorvel-desktop')).toBe(!isAdopted)
  })
})

test.each([
  { whoami: 'echo \'"Mandatory Label","Label","S-1-16-12288",""\'', isElevated: true, detectionFailed: false },
  { whoami: 'echo \'"Mandatory Label","Label","S-1-16-8192",""\'', isElevated: false, detectionFailed: false },
  { whoami: 'exit 1', isElevated: false, detectionFailed: true },
  { whoami: null, isElevated: false, detectionFailed: true },
])('elevation when whoami does $whoami', async ({ whoami, ...status }) => {
  const systemRoot = temporaryFolder()
  if (whoami) putFile(join(systemRoot, 'System32', 'whoami.exe'), `#!/bin/sh\n${whoami}\n`)
  expect(await detectWindowsElevation('win32', systemRoot)).toMatchObject(status)
})

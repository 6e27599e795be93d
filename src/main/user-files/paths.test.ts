import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getOwnFolder, isSafeId, parseOwnPath } from '@main/files/own-folders'
import { sweepTemporaryFolders, withTemporaryFolder } from '@main/files/temporary'
import { getUserDataDir } from '@main/shell'
import { setMainWindow } from '@main/window/main-window'
import type { FakePage, FakeShell } from '@shell/fake'
import { installFakeShell } from '@test/fixtures/shell'
import { beforeEach, expect, test } from 'vitest'
import { startUserFiles } from './serve'

let shell: FakeShell
let page: FakePage
let downloads: string

beforeEach(() => {
  shell = installFakeShell()
  page = shell.openWindow().page
  downloads = shell.app.getFolder('downloads')
  setMainWindow(page.window)
  startUserFiles()
})

async function chooseToSave(name: string): Promise<string> {
  shell.dialogs.answerSaveDialog(join(downloads, name))
  return (await page.call<{ filePath: string }>('dialog:showSave')).filePath
}

const write = (from: FakePage, filePath: string, content = 'aGk=') =>
  from.call('file:write', { filePath, content, encoding: 'base64' })

test('a page writes only where its own save dialog pointed', async () => {
  const picked = join(downloads, 'picked.wav')
  page.filePaths.set('file-1', picked)
  expect(await page.call('audio:get-path-for-file', 'file-1')).toBe(picked)
  const chosen = await chooseToSave('notes.txt')

  expect(await write(page, picked)).toMatchObject({ success: false })
  expect(await write(page, join(downloads, '.bashrc'))).toMatchObject({ success: false })
  expect(await write(shell.openWindow().page, chosen)).toMatchObject({ success: false })
  expect(await write(page, chosen)).toEqual({ success: true })
  expect([readdirSync(downloads), readFileSync(chosen, 'utf8')]).toEqual([['notes.txt'], 'hi'])
})

test('a private file that is replaced stays private', async () => {
  const chosen = await chooseToSave('notes.txt')
  writeFileSync(chosen, 'old', { mode: 0o600 })
  await write(page, chosen)
  expect([readFileSync(chosen, 'utf8'), statSync(chosen).mode & 0o777]).toEqual(['hi', 0o600])
})

test('a write that fails says so and leaves nothing behind', async () => {
  const chosen = await chooseToSave('taken')
  mkdirSync(chosen)
  expect(await write(page, chosen)).toMatchObject({ success: false })
  expect(readdirSync(downloads)).toEqual(['taken'])
})

test('only documents that the person chose are opened, and never a launcher', async () => {
  const [document, launcher] = [await chooseToSave('notes.PDF'), await chooseToSave('run.desktop')]
  const disguised = await chooseToSave('disguised.pdf')
  const stranger = join(downloads, 'other.pdf')
  for (const path of [document, launcher, stranger]) writeFileSync(path, '')
  symlinkSync(launcher, disguised)

  for (const path of [launcher, disguised, stranger, 42]) expect(await page.call('file:open-path', path)).toBe(false)
  expect(await page.call('file:open-path', document)).toBe(true)
  expect(await page.call('file:show-item-in-folder', launcher)).toBe(true)
  expect(await page.call('file:show-item-in-folder', stranger)).toBe(false)
  expect(shell.outside).toMatchObject({ paths: [document], shownInFolder: [launcher] })
})

test('no path or id leads out of our own folders', () => {
  const recordings = getOwnFolder('recordings')
  mkdirSync(recordings)
  symlinkSync(downloads, join(recordings, 'out'))
  symlinkSync(join(downloads, 'missing'), join(recordings, 'dangling'))

  expect(parseOwnPath(`${recordings}/session/new.wav`)).toBe(`${recordings}/session/new.wav`)
  for (const tail of ['', '-other/a.wav', '/../quorvel.db', '/out/a.wav', '/dangling', '/a\0.wav']) {
    expect(parseOwnPath(recordings + tail), tail).toBeNull()
  }
  expect(parseOwnPath(`${recordings}/a.wav`, ['meeting'])).toBeNull()
  expect(['oc1-0a_b.c', '', '.', 'a..b', 'a/b', 'a\\b', '-rf'].filter(isSafeId)).toEqual(['oc1-0a_b.c'])
})

test('a temporary folder is private, outlives the sweep of earlier runs, and goes when its work fails', async () => {
  const leftOver = join(getUserDataDir(), 'temporary', 'of-a-crashed-run')
  mkdirSync(leftOver, { recursive: true })
  const work = withTemporaryFolder(async (folder) => {
    await sweepTemporaryFolders()
    expect([existsSync(leftOver), statSync(folder).mode & 0o777]).toEqual([false, 0o700])
    throw new Error('the work failed')
  })
  await expect(work).rejects.toThrow('the work failed')
  expect(readdirSync(join(leftOver, '..'))).toEqual([])
})

import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SessionsReply } from '@shared/cloud/sessions'
import type { ImportedStorageFile, StorageAuthReply, StorageFilesReply } from '@shared/cloud/storage-providers'
import type { Media } from '@shared/cloud/uploads'
import { startTestCloud } from '@test/fixtures/cloud'
import { expect, test } from 'vitest'

async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const ask = async () =>
    (await cloud.call<StorageAuthReply>(mara, 'GET', '/cloud-storage/auth/dropbox?source=desktop')).body.authUrl
  const answer = (url: string, answer: string) =>
    fetch(url, { method: 'POST', headers: { Origin: cloud.url }, body: new URLSearchParams({ answer }) })
  const list = async (folderId = '') =>
    cloud.call<StorageFilesReply>(mara, 'GET', `/cloud-storage/files/dropbox?folderId=${folderId}`)
  return { cloud, mara, jonas, ask, answer, list, folder: join(cloud.dataDir, 'storage-providers', mara.id, 'dropbox') }
}

test('a storage is connected only by its page, which works once', async () => {
  const { ask, answer, list, folder } = await setUp()
  await answer(await ask(), 'no')
  expect(await list()).toMatchObject({ status: 409, body: { code: 'NOT_CONNECTED' } })
  const url = await ask()
  expect(await (await fetch(url)).text()).toContain(folder)
  expect((await answer(url, 'yes')).status).toBe(200)
  expect(await list()).toMatchObject({ status: 200, body: { files: [] } })
  expect((await answer(url, 'yes')).status).toBe(410)
})

test('a file becomes one recording however often it is asked for, and no path leads out of the folder', async () => {
  const { cloud, mara, ask, answer, list, folder } = await setUp()
  await answer(await ask(), 'yes')
  mkdirSync(join(folder, 'Talks'), { recursive: true })
  writeFileSync(join(folder, 'Talks', 'Why bridges hum.mp3'), '0123456789')
  symlinkSync(cloud.dataDir, join(folder, 'outside'))

  const [talks] = (await list()).body.files
  expect(talks).toMatchObject({ name: 'Talks', isFolder: true })
  const { files } = (await list(talks?.id)).body
  expect(files).toMatchObject([{ name: 'Why bridges hum.mp3', mimeType: 'audio/mpeg', size: 10, isFolder: false }])

  const request = { fileId: files[0]?.id, importId: 'once', transcription: {} }
  const imported = () => cloud.call<ImportedStorageFile>(mara, 'POST', '/cloud-storage/import/dropbox', request)
  const { body } = await imported()
  expect((await imported()).body).toEqual(body)
  const { sessions } = (await cloud.call<SessionsReply>(mara, 'GET', '/sessions')).body
  expect(sessions).toMatchObject([{ name: 'Why bridges hum' }])
  const media = (await cloud.call<Media>(mara, 'GET', `/media/${body.mediaId}`)).body
  expect(await (await fetch(media.downloadUrl ?? '')).text()).toBe('0123456789')
  // No page has to ask for its transcription, which finds no sound here.
  await expect
    .poll(async () => (await cloud.call(mara, 'GET', `/transcribe/${body.mediaId}/status`)).body, { timeout: 30_000 })
    .toMatchObject({ status: 'failed' })

  for (const path of ['outside/cloud.db', '../..', '/etc/hostname', '']) {
    const fileId = Buffer.from(path).toString('base64url') || '.'
    const refused = await cloud.call(mara, 'POST', '/cloud-storage/import/dropbox', {
      fileId,
      importId: path || 'none',
      transcription: {},
    })
    expect(refused).toMatchObject({ status: 404 })
  }
})

import { randomUUID } from 'node:crypto'
import { copyFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setMediaFile } from '@cloud/areas/media/media'
import type { PreparedAudio } from '@shared/cloud/prepared-audio'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { storedFiles } from '@test/fixtures/cloud/stored-files'
import { speech } from '@test/fixtures/engines'
import { expect, test } from 'vitest'

test('sound that a player refused is written anew; text alone and damaged sound are said to be so', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const [good, damaged, textOnly] = seedTranscripts(cloud, mara, 3)
  mkdirSync(join(cloud.dataDir, 'objects'), { recursive: true })
  const store = (mediaId = '') => {
    const key = `${randomUUID()}.wav`
    setMediaFile(cloud.service.store, mediaId, { key, contentType: 'audio/wav', sizeBytes: 1, uploadId: null })
    return join(cloud.dataDir, 'objects', key)
  }
  copyFileSync(speech.people.path, store(good?.mediaId))
  writeFileSync(store(damaged?.mediaId), 'no sound')

  const ask = (id = '', account = mara) =>
    cloud.call<PreparedAudio>(account, 'POST', `/transcripts/${id}/prepare-audio`, { reason: 'load_failed' })
  const settled = (id?: string) =>
    expect.poll(async () => (await ask(id)).body, { interval: 100 }).not.toMatchObject({ status: 'preparing' })

  expect((await ask(good?.id, jonas)).status).toBe(404)
  expect((await ask(textOnly?.id)).body).toEqual({ status: 'failed', error: 'no_audio_stored' })
  expect((await ask(good?.id)).body).toEqual({ status: 'preparing', etaSec: null })
  await settled(good?.id)
  const { body } = await ask(good?.id)
  const sound = await fetch(body.status === 'ready' ? (body.audioPresignedUrl ?? '') : '')
  expect(sound.headers.get('Content-Type')).toBe('audio/mp4')
  expect(Buffer.from(await sound.arrayBuffer()).toString('latin1', 4, 8)).toBe('ftyp')

  expect((await ask(damaged?.id)).body).toMatchObject({ status: 'preparing' })
  await expect
    .poll(async () => (await ask(damaged?.id)).body, { interval: 100 })
    .toEqual({ status: 'failed', error: 'audio_not_readable' })

  for (const { id } of [good, damaged].flatMap((each) => each ?? []))
    await cloud.call(mara, 'DELETE', `/transcripts/${id}`)
  expect(storedFiles(cloud)).toEqual([])
})

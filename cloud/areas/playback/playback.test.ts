/*
 * Runs the playback routes against a test cloud with real recordings, from the first request to
 * the bytes that a player receives. The tests place a file in the object folder and register it as
 * the media file of a seeded transcript. Since encoding goes on in the background, they ask
 * repeatedly until the reply changes. One test follows the states of a copy up to its deletion,
 * the other listens to what a trim leaves for a guest.
 */
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { copyFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setMediaFile } from '@cloud/areas/media/media'
import type { PreparedAudio } from '@shared/cloud/prepared-audio'
import type { Media } from '@shared/cloud/uploads'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { storedFiles } from '@test/fixtures/cloud/stored-files'
import { speech } from '@test/fixtures/engines'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'

test('sound that a player refused is written anew; text alone and damaged sound are said to be so', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const [good, damaged, textOnly] = seedTranscripts(cloud, mara, 3)
  mkdirSync(join(cloud.dataDir, 'objects'), { recursive: true })
  // Registers the file before it exists and returns its path, so the caller must write the bytes
  // there before anything asks for the sound.
  const store = (mediaId = '') => {
    const key = `${randomUUID()}.wav`
    setMediaFile(cloud.service.store, mediaId, { key, contentType: 'audio/wav', sizeBytes: 1, uploadId: null })
    return join(cloud.dataDir, 'objects', key)
  }
  copyFileSync(speech.people.path, store(good?.mediaId))
  writeFileSync(store(damaged?.mediaId), 'no sound')

  const ask = (id = '', account = mara) =>
    cloud.call<PreparedAudio>(account, 'POST', `/transcripts/${id}/prepare-audio`, { reason: 'load_failed' })
  // Every poll sends a new request. As a failure is told only once, this would swallow it, so it
  // suits only sound that is expected to succeed.
  const settled = (id?: string) =>
    expect.poll(async () => (await ask(id)).body, { interval: 100 }).not.toMatchObject({ status: 'preparing' })

  expect((await ask(good?.id, jonas)).status).toBe(404)
  expect((await ask(textOnly?.id)).body).toEqual({ status: 'failed', error: 'no_audio_stored' })
  // The request that starts the work has no progress to measure yet, hence no estimate.
  expect((await ask(good?.id)).body).toEqual({ status: 'preparing', etaSec: null })
  await settled(good?.id)
  const { body } = await ask(good?.id)
  const sound = await fetch(body.status === 'ready' ? (body.audioPresignedUrl ?? '') : '')
  expect(sound.headers.get('Content-Type')).toBe('audio/mp4')
  // An MP4 file opens with a four-byte length followed by the box type, so bytes 4 to 7 must read
  // "ftyp".
  expect(Buffer.from(await sound.arrayBuffer()).toString('latin1', 4, 8)).toBe('ftyp')

  expect((await ask(damaged?.id)).body).toMatchObject({ status: 'preparing' })
  // The poll itself has to catch the failure: the request after it would start the work again and
  // answer "preparing".
  await expect
    .poll(async () => (await ask(damaged?.id)).body, { interval: 100 })
    .toEqual({ status: 'failed', error: 'audio_not_readable' })

  for (const { id } of [good, damaged].flatMap((each) => each ?? []))
    await cloud.call(mara, 'DELETE', `/transcripts/${id}`)
  // Deleting the transcripts must take the originals along, and the copy made for the good one.
  expect(storedFiles(cloud)).toEqual([])
})

test('others never hear what the owner cut off, at the times that the text names', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  // The text lasts 20 seconds and the trim below keeps seconds 3 to 8, which leaves cut sound on
  // both sides to listen to.
  const [{ id = '', mediaId = '' } = {}] = seedTranscripts(cloud, mara, [{ durationSec: 20 }])
  const key = `${randomUUID()}.wav`
  mkdirSync(join(cloud.dataDir, 'objects'), { recursive: true })
  copyFileSync(speech.people.path, join(cloud.dataDir, 'objects', key))
  setMediaFile(cloud.service.store, mediaId, { key, contentType: 'audio/wav', sizeBytes: 1, uploadId: null })
  await cloud.call(mara, 'POST', `/transcripts/${id}/sharing/invite`, { emails: [jonas.email] })
  await cloud.call(mara, 'POST', `/transcripts/${id}/trim`, { startSec: 3, endSec: 8 })

  // Asks for the address anew each time, because a guest's address can change once the cut copy
  // exists.
  const addressFor = async (account: typeof mara) =>
    (await cloud.call<Media>(account, 'GET', `/media/${mediaId}`)).body.audioDownloadUrl ?? ''
  // The owner still gets the original, recognisable by its key.
  expect(await addressFor(mara)).toContain(key)
  // The guest's first request finds no copy yet. It must fail rather than fall back on the whole
  // recording.
  expect((await fetch(await addressFor(jonas))).status).toBe(404)
  await expect.poll(async () => (await fetch(await addressFor(jonas))).status, { interval: 100 }).toBe(200)

  const sound = Buffer.from(await (await fetch(await addressFor(jonas))).arrayBuffer())
  const path = join(temporaryFolder(), 'shared.m4a')
  writeFileSync(path, sound)
  const loudest = (start: number) => {
    // Decodes two seconds from `start` to raw mono samples of 16 bits.
    const range = ['-ss', `${start}`, '-t', '2', '-i', path, '-ac', '1', '-f', 's16le', '-']
    const pcm = execFileSync('ffmpeg', ['-v', 'error', ...range])
    // The buffer counts bytes and a sample takes two, hence the halved length.
    return Math.max(...new Int16Array(pcm.buffer, pcm.byteOffset, pcm.length >> 1).map(Math.abs))
  }
  // The windows are seconds 0 to 2, 4 to 6 and 10 to 12, and only the middle one lies within the
  // kept 3 to 8. Sound at second 4 also shows that the copy was silenced, not shortened. The
  // threshold leaves room for faint noise, as lossy encoding need not return exact zeros.
  expect([0, 4, 10].map((start) => loudest(start) > 300)).toEqual([false, true, false])
})

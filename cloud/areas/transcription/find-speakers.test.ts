/*
 * Runs the search for speakers on a real sound file from request to result. A transcript is seeded
 * in which only the owner's lines have a name, and the file is put in place by hand. The request
 * is then tried without models, by another account and finally as it should be, and the finished
 * transcript is compared with the known truth.
 */
import { randomUUID } from 'node:crypto'
import { copyFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setMediaFile } from '@cloud/areas/media/media'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import { toMilliseconds } from '@shared/time/durations'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { speech } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { expect, test } from 'vitest'

test('a recording in which only its owner is known gets its speakers, and the earlier text can come back', {
  timeout: 180_000,
}, async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const truth = speech.meeting.truth.segments
  const owner = 'Mara Lindqvist'
  // The truth is in seconds and the transcript in milliseconds. Whoever speaks first becomes the
  // owner, and all others stay without a speaker.
  const segments = truth.map(({ text, start, end, speaker }) => ({
    text,
    start: toMilliseconds(start),
    end: toMilliseconds(end),
    speaker: speaker === truth[0]?.speaker ? owner : null,
  }))
  const speakers = [{ id: 'a', label: owner, displayName: owner }]
  const [{ id = '', mediaId = '' } = {}] = seedTranscripts(cloud, mara, [{ segments, speakers, durationSec: 58 }])
  // Stands in for an upload: the sound is copied into the object folder under a fresh key, and the
  // media row is pointed at it.
  mkdirSync(join(cloud.dataDir, 'objects'), { recursive: true })
  const key = `${randomUUID()}.wav`
  copyFileSync(speech.meeting.path, join(cloud.dataDir, 'objects', key))
  const file = { key, contentType: 'audio/wav', sizeBytes: 1, uploadId: null }
  setMediaFile(cloud.service.store, mediaId, file)
  const find = (account: typeof mara) => cloud.call(account, 'POST', `/media/${mediaId}/find-speakers`, {})
  const read = async () => (await cloud.call<TranscriptReply>(mara, 'GET', `/transcripts/${id}`)).body.transcript

  // The models are not available yet, which is refused at once and not left to fail as a job.
  expect(await find(mara)).toMatchObject({ status: 409, body: { code: 'NO_SPEAKER_MODELS' } })
  writeModelsSource(cloud.modelsSource)
  expect((await find(jonas)).status).toBe(404)
  expect((await find(mara)).status).toBe(200)
  expect(await read()).toMatchObject({ qualityCheck: { retranscribe: { purpose: 'speakers', status: 'requested' } } })
  // Gives up 10 seconds before the test itself would, so a failure shows the last status.
  await expect
    .poll(async () => (await read()).qualityCheck?.retranscribe?.status, { timeout: 170_000 })
    .toBe('completed')
  const found = await read()
  // The distinct speakers of the truth, without the owner.
  const others = new Set(truth.map(({ speaker }) => speaker)).size - 1
  // Nobody can know the names of the others, so they stay null. Sorting compares null as 'null',
  // and the capital M of the owner comes before it.
  expect(found.speakers.map(({ displayName }) => displayName).sort()).toEqual([owner, ...Array(others).fill(null)])
  // Only the speakers may change: the words stay line by line as they were.
  expect(found.segments.map(({ text }) => text)).toEqual(segments.map(({ text }) => text))
  expect(found.versions).toEqual({ showing: 'latest', other: 'original' })
})

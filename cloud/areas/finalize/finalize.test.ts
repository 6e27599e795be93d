import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { discardStreamingSession, insertStreamingSession } from '@cloud/areas/live/streaming-sessions'
import type { FinalizeResult, LiveMultipartStart, LivePart } from '@shared/cloud/finalize'
import type { SessionsReply } from '@shared/cloud/sessions'
import type { TranscriptReply, TranscriptsPage } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { startOfRecording } from '@shared/recordings/source'
import { DAY, HOUR, MINUTE } from '@shared/time/durations'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { putBytes, storedFiles } from '@test/fixtures/cloud/stored-files'
import { speech } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { wordErrors } from '@test/fixtures/speech-scores'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'

const TRUTH = speech.people.truth.segments.slice(0, 4)
const SECONDS = (TRUTH.at(-1)?.end ?? 0) + 0.2
const LINES = TRUTH.map(({ start, end, text }) => ({ start: start * 1000, end: end * 1000, text, speaker: 'A' }))
/** Written to a pipe, so without a length, as a page writes it. */
const WEBM = execFileSync('ffmpeg', ['-v', 'error', '-i', speech.people.path, '-t', `${SECONDS}`, '-f', 'webm', '-'])

async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const grant = cloud.signIn(mara)
  const { id } = insertStreamingSession(cloud.service.store, mara.id, {
    authSessionId: cloud.service.tokens.readAccessToken(grant.access_token)?.session_id ?? '',
    language: 'en',
    projectIds: ['a collection that is gone'],
    calendarEventId: null,
    calendarSeriesId: null,
    translationTarget: 'en',
  })
  const path = `/streaming/session/${id}`
  const post = <Reply>(step: string, body: object) => cloud.call<Reply>(mara, 'POST', `${path}/multipart/${step}`, body)
  const get = async <Reply>(what: string) => (await cloud.call<Reply>(mara, 'GET', what)).body

  async function sendParts(...pieces: Uint8Array[]) {
    const { uploadId } = (
      await post<LiveMultipartStart>('start', { contentType: 'audio/webm', recordingName: 'a.webm' })
    ).body
    const parts: LivePart[] = []
    for (const [index, piece] of pieces.entries()) {
      const { url } = (await post<{ url: string }>('presign', { uploadId, partNumber: index + 1 })).body
      parts.push({ partNumber: index + 1, ETag: (await putBytes(url, piece)).headers.get('ETag') ?? '' })
    }
    return { uploadId, parts }
  }

  async function finalizeForm(audio: Uint8Array, facts: object) {
    const body = new FormData()
    body.append('audio', new Blob([Uint8Array.from(audio)], { type: 'audio/webm' }), 'Call.webm')
    body.append('recordingName', 'Call.webm')
    for (const [name, value] of Object.entries({ duration: SECONDS, ...facts }))
      body.append(name, JSON.stringify(value))
    const headers = { Authorization: `Bearer ${grant.access_token}` }
    const reply = await fetch(`${cloud.url}/api/v1/protected${path}/finalize`, { method: 'POST', headers, body })
    return { status: reply.status, body: (await reply.json()) as FinalizeResult }
  }

  async function finished({ mediaId, transcriptId }: FinalizeResult) {
    const status = async () => (await get<Media>(`/media/${mediaId}`)).status
    await expect.poll(status, { timeout: 110_000 }).toMatch(/completed|failed/)
    return (await get<TranscriptReply>(`/transcripts/${transcriptId}`)).transcript
  }

  return { cloud, mara, jonas, id, path, post, get, sendParts, finalizeForm, finished }
}

test('a finalize that is repeated makes one recording, filed as was last said, whose sound has a length', async () => {
  const { cloud, mara, jonas, id, path, post, get, sendParts, finished } = await setUp()
  const [bridge, hiring] = ['Bridge', 'Hiring'].map((name) => seedCollection(cloud, mara, name, 'sky'))
  const file = (projectId: string | undefined, on: boolean) =>
    cloud.call(mara, 'POST', `${path}/collections`, { projectId, on })
  for (const id of [hiring, bridge]) await file(id, true)
  await file(hiring, false)
  await sendParts(WEBM.subarray(0, 10))
  const upload = await sendParts(WEBM.subarray(0, 5000), WEBM.subarray(5000))
  const recordedAt = new Date(Date.now() - HOUR).toISOString()
  const startedAt = new Date(Date.now() - 2 * HOUR)
  cloud.service.store.run('UPDATE streaming_sessions SET created_at = ? WHERE id = ?', startedAt.toISOString(), id)
  const request = { uploads: [upload], segments: LINES, duration: SECONDS, recordingName: 'Call.webm', recordedAt }
  expect((await cloud.call(jonas, 'POST', `${path}/multipart/complete`, request)).status).toBe(404)

  const finalize = async () => (await post<FinalizeResult>('complete', request)).body
  const [ids, meanwhile] = await Promise.all([finalize(), finalize()])
  expect([meanwhile, await finalize()]).toEqual([ids, ids])
  expect(await finished(ids)).toMatchObject({
    segments: LINES,
    speakers: [{ label: 'A' }],
    speechModel: 'pocketsphinx',
  })
  const { transcripts } = await get<TranscriptsPage>('/transcripts')
  expect(transcripts).toMatchObject([
    { id: ids.transcriptId, fileName: 'Call', sourceType: 'live', status: 'completed', projects: [{ id: bridge }] },
  ])
  const start = startOfRecording(new Date(transcripts[0]?.createdAt ?? ''), SECONDS, 'live')
  expect(start.getTime() - startedAt.getTime(), 'however long it was paused').toBeCloseTo(0, -2)
  expect(storedFiles(cloud)).toHaveLength(1)

  const sound = join(temporaryFolder(), 'sound')
  const { audioDownloadUrl = '' } = await get<Media>(`/media/${ids.mediaId}`)
  writeFileSync(sound, Buffer.from(await (await fetch(audioDownloadUrl)).arrayBuffer()))
  const length = execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', sound])
  expect(Number(length)).toBeCloseTo(SECONDS, 1)
})

test('what is trimmed off while the recording is still being heard comes back with the undo', async () => {
  const { cloud, mara, finalizeForm, finished } = await setUp()
  const { body: ids } = await finalizeForm(WEBM, { segments: LINES })
  const path = `/transcripts/${ids.transcriptId}/trim`
  expect((await cloud.call(mara, 'POST', path, { startSec: TRUTH[2]?.start, endSec: SECONDS })).status).toBe(200)
  expect((await finished(ids)).segments).toHaveLength(2)
  await cloud.call(mara, 'DELETE', path)
  expect((await finished(ids)).segments).toMatchObject(LINES)
})

test('a completion names the parts that are missing, and a discard removes what was sent', async () => {
  const { cloud, mara, id, post, sendParts, finalizeForm } = await setUp()
  const { uploadId, parts } = await sendParts(Buffer.from('a'), Buffer.from('b'), Buffer.from('c'))
  const complete = (changes: object) =>
    post('complete?skipFinalize=true', { uploads: [{ uploadId, parts, ...changes }] })
  expect(await complete({ parts: [{ partNumber: 1, ETag: '' }, parts[2]], expectedParts: 4 })).toMatchObject({
    status: 409,
    body: { results: [1, 2, 4].map((partNumber) => ({ partNumber, success: false })) },
  })
  expect((await post('list', { uploadId })).body).toMatchObject({ parts })
  const stored = await complete({})
  expect(stored.body).toEqual({ storagePath: expect.stringMatching(/\.webm$/) })
  expect(await complete({})).toEqual(stored)

  await sendParts(Buffer.from('d'))
  discardStreamingSession(cloud.service.store, mara.id, id)
  const refused = { status: 410, body: { code: 'SESSION_DISCARDED' } }
  expect([await complete({}), await finalizeForm(WEBM, { segments: LINES })]).toMatchObject([refused, refused])
  expect(storedFiles(cloud)).toEqual([])
})

test.each([
  { step: 'arrives', uploads: 1 },
  { step: 'is copied', uploads: 2 },
])('nothing is left of a sound whose account is deleted while it $step', async ({ uploads }) => {
  const { cloud, finalizeForm } = await setUp()
  // What the deletion finds is removed before the new file is there.
  cloud.service.store.run(`
    CREATE TEMP TRIGGER account_goes AFTER INSERT ON live_uploads
    WHEN (SELECT count(*) FROM live_uploads) = ${uploads}
    BEGIN
      DELETE FROM users;
      DELETE FROM storage_garbage;
    END`)
  expect(await finalizeForm(WEBM, { segments: LINES })).toMatchObject({ status: 404 })
  expect(storedFiles(cloud)).toEqual([])
})

test('a recording that its computer never saved is made of the sound that arrived before the first gap', async () => {
  const { cloud, jonas, path, post, get, sendParts, finished } = await setUp()
  const recover = (account?: typeof jonas) => {
    const request = { recordingName: 'Recovered' }
    return account
      ? cloud.call(account, 'POST', `${path}/recover`, request)
      : post<FinalizeResult>('../recover', request)
  }
  expect((await recover()).body).toMatchObject({ code: 'EMPTY_RECORDING' })
  await sendParts(WEBM.subarray(0, 10))
  const half = Math.round(WEBM.length / 2)
  const { uploadId } = await sendParts(WEBM.subarray(0, 5000), WEBM.subarray(5000, half))
  const { url } = (await post<{ url: string }>('presign', { uploadId, partNumber: 4 })).body
  await putBytes(url, WEBM.subarray(half + 5000))
  expect((await recover(jonas)).status).toBe(404)

  const ids = (await recover()).body as FinalizeResult
  expect((await recover()).body).toEqual(ids)
  expect((await finished(ids)).segments[0]?.text).toBeTruthy()
  const { transcripts } = await get<TranscriptsPage>('/transcripts')
  expect(transcripts).toMatchObject([{ fileName: 'Recovered', status: 'completed' }])
  expect(transcripts[0]?.duration).toBeGreaterThan(SECONDS / 3)
  expect(transcripts[0]?.duration).toBeLessThan(SECONDS * 0.7)
})

test('what was saved of its parts never stands for the whole recording that its computer still has', async () => {
  const { cloud, get, post, sendParts, finalizeForm } = await setUp()
  await sendParts(WEBM.subarray(0, Math.round(WEBM.length / 2)))
  const recover = async () => (await post<FinalizeResult>('../recover', { recordingName: 'Part' })).body
  const part = await recover()
  const links = async () => (await get<SessionsReply>('/sessions')).sessions.map(({ settings }) => settings)
  // A computer deletes the sound of the streaming sessions that are listed.
  expect(await links()).toEqual([{}])

  const startedAt = Date.now() - 3 * DAY
  cloud.service.store.run('UPDATE streaming_sessions SET created_at = ?', new Date(startedAt).toISOString())
  const whole = (await finalizeForm(WEBM, { segments: LINES })).body
  expect(whole.transcriptId).not.toBe(part.transcriptId)
  expect([await recover(), (await finalizeForm(WEBM, { segments: LINES })).body]).toMatchObject([whole, whole])
  const { transcripts } = await get<TranscriptsPage>('/transcripts')
  expect(transcripts.map(({ fileName }) => fileName)).toEqual(['Part', 'Call'])
  expect(Date.parse(transcripts[1]?.createdAt ?? '') - startedAt, 'dated by its end').toBeLessThan(MINUTE)
  expect(storedFiles(cloud)).toHaveLength(2)
})

test.each([
  { lacks: 'an unsent stretch and its end', segments: [LINES[0], LINES[2]], unsent: [{ startMs: 3000, endMs: 7000 }] },
  { lacks: 'every word', segments: [], unsent: [] },
])('a live transcript that lacks $lacks is completed', { timeout: 120_000 }, async ({ segments, unsent }) => {
  const { cloud, finalizeForm, finished } = await setUp()
  writeModelsSource(cloud.modelsSource, { diarization: null })
  const transcript = await finished((await finalizeForm(WEBM, { segments, liveUnsentRanges: unsent })).body)
  expect(transcript.status).toBe('completed')
  expect(wordErrors(TRUTH, transcript.segments).errors).toBeLessThanOrEqual(1)
})

test.each([
  { segments: LINES, status: 'completed' },
  { segments: [], status: 'failed' },
])('sound that cannot be read is kept as it came, and the transcript is $status', async ({ segments, status }) => {
  const { get, finalizeForm, finished } = await setUp()
  expect((await finalizeForm(Buffer.alloc(0), { segments: [] })).body).toMatchObject({ code: 'EMPTY_RECORDING' })
  const ids = (await finalizeForm(Buffer.from('damaged'), { segments })).body
  expect(await finished(ids)).toMatchObject({ status, segments })
  expect(await (await fetch((await get<Media>(`/media/${ids.mediaId}`)).downloadUrl ?? '')).text()).toBe('damaged')
})

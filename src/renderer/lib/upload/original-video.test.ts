import { type CloudAnswer, fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { expect, test } from 'vitest'
import {
  EXTRACT_AUDIO_MIN_BYTES,
  extractedAudioName,
  resetOriginalUploadCapabilityCache,
  serverCanAttachOriginal,
  shouldUploadAudioFirst,
  uploadOriginalVideo,
} from './original-video'

test.each([
  ['clip.mp4', 'video/mp4', 0, true],
  ['clip.mp4', 'video/mp4', -1, false],
  ['clip.MOV', '', 0, true],
  ['clip.webm', 'audio/webm', 0, false],
  ['clip.bin', 'video/x-msvideo', 0, true],
  ['notes.txt', '', 0, false],
])('%s of type "%s" with 200 MB and %i bytes: sound first is %s', (name, type, more, isFirst) => {
  expect(shouldUploadAudioFirst({ name, type, size: EXTRACT_AUDIO_MIN_BYTES + more })).toBe(isFirst)
})

test('the sound has the name of its video', () => {
  expect(['Weekly sync.MP4', 'a.b.mov', 'noext'].map(extractedAudioName)).toEqual([
    'Weekly sync.m4a',
    'a.b.m4a',
    'noext.m4a',
  ])
})

test('whether videos can follow is asked until the answer is yes', async () => {
  const cloud = fakeCloud()
  await storeSession()
  resetOriginalUploadCapabilityCache()
  cloud.answer('GET /upload/capabilities', json({}, 404), json({ attachOriginal: true }))
  expect(await serverCanAttachOriginal()).toBe(false)
  expect(await Promise.all([serverCanAttachOriginal(), serverCanAttachOriginal()])).toEqual([true, true])
  expect(cloud.requestsOf()).toHaveLength(2)
})

const parts = [1, 2].map((partNumber) => ({ partNumber, url: `https://files.test/${partNumber}` }))
const target = json({ key: 'k', multipartUpload: { uploadId: 'u', partSizeBytes: 2, parts } })
const attached = json({ originalStoragePath: 'k', alreadyAttached: false })
const refused = (reason: string, status: number) =>
  json({ code: 'ORIGINAL_NOT_ATTACHED', error: reason, reason }, status)
const stored: CloudAnswer = () => new Response(null, { headers: { ETag: 'x' } })
const forbidden = json({}, 403)

// biome-ignore format: a table
test.each<{ when: string; start?: CloudAnswer[]; put?: CloudAnswer; complete?: CloudAnswer[]; outcome: object; steps: string }>([
  { when: 'all goes well', outcome: { ok: true, originalStoragePath: 'k', alreadyAttached: false }, steps: 'start 1 2 complete' },
  { when: 'the service has a weak moment', start: [json({}, 503), target], outcome: { ok: true }, steps: 'start start 1 2 complete' },
  { when: 'bytes are missing', complete: [refused('bytes_missing', 409), attached], outcome: { ok: true }, steps: 'start 1 2 complete abort start 1 2 complete' },
  { when: 'the answer was lost', start: [target, refused('already_attached', 409)], complete: [unreachable], outcome: { ok: true, originalStoragePath: null, alreadyAttached: true }, steps: 'start 1 2 complete abort start' },
  { when: 'the recording is deleted', start: [refused('deleted', 410)], outcome: { ok: false, cancelled: false, code: 'ORIGINAL_NOT_ATTACHED', reason: 'deleted' }, steps: 'start' },
  { when: 'storage refuses', put: forbidden, outcome: { ok: false, cancelled: false, error: 'Video upload failed: 403' }, steps: 'start 1 abort' },
  { when: 'no place is named', complete: [json({ originalStoragePath: '' })], outcome: { ok: false, cancelled: false }, steps: 'start 1 2 complete abort' },
])('a video when $when', async ({ start = [target], put = stored, complete = [attached], outcome, steps }) => {
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer('POST /upload/original/start', ...start)
  cloud.answer('POST /upload/original/complete', ...complete)
  cloud.answer('POST /upload/original/abort', json({ success: true }))
  cloud.answer('PUT /', put)
  const video = new File(['abcd'], 'Talk.mp4', { type: 'video/mp4' })
  const retries = { retryBaseDelayMs: 1, maxAttempts: 2 }
  expect(await uploadOriginalVideo({ mediaId: 'sound', video, ...retries })).toMatchObject(outcome)
  const names = () => cloud.requestsOf().map(({ url }) => url.split('/').at(-1))
  await expect.poll(() => names().join(' ')).toBe(steps)
})

test('a cancel leaves no unfinished upload behind', async () => {
  const cloud = fakeCloud()
  await storeSession()
  const controller = new AbortController()
  cloud.answer('POST /upload/original/start', target)
  cloud.answer('POST /upload/original/abort', json({ success: true }))
  cloud.answer('PUT /', () => {
    controller.abort()
    return new Promise(() => {})
  })
  const video = new File(['abcd'], 'Talk.mp4', { type: 'video/mp4' })
  const outcome = await uploadOriginalVideo({ mediaId: 'sound', video, signal: controller.signal })
  expect(outcome).toEqual({ ok: false, cancelled: true })
  await expect.poll(() => cloud.requestsOf('POST /upload/original/abort')).toHaveLength(1)
  expect(await cloud.requestsOf('POST /upload/original/abort')[0]?.json()).toEqual({
    mediaId: 'sound',
    key: 'k',
    uploadId: 'u',
  })
})

/*
 * Drives the upload of one leg against a faked cloud, and checks the requests made, the queue row
 * left behind and the outcome. setUp scripts the answers of a plain upload and hands out probes; a
 * test then replaces single answers before it calls send. The row is plain memory shared by the
 * test and the code under test, so a second send goes on from what the first one stored. The
 * tables at the end check the choice of concurrency and of MIME type, and need no cloud.
 */
import { type CloudAnswer, fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { expect, test } from 'vitest'
import { getMultipartConcurrency } from './concurrency'
import { ensureLegUploaded, type Leg } from './legs'
import { getMimeForFilename } from './mime'
import type { UploadQueueItem } from './queue-item'
import { uploadApiFor } from './requests'

const MIB = 1024 * 1024
/**
 * The end is exclusive: read(2, 4) gives 'cd'.
 */
const FILE = { size: 4, read: async (start: number, end: number) => 'abcd'.slice(start, end) }
const START = { filename: 'a.webm', contentType: 'video/webm', sourceType: 'meeting', projectIds: [] }
const stored: CloudAnswer = () => new Response(null, { headers: { ETag: 'sent' } })
const done = json({ success: true })
const noBytes = json({ code: 'BYTES_MISSING' }, 409)
const notResumable = (reason: string) => json({ code: 'NOT_RESUMABLE', reason }, 409)
/**
 * The keys of `more` come last and win, so a case can change the size or take the address away.
 */
const resumed = (more: object = {}) => json({ expectedSizeBytes: 4, uploadUrl: 'https://files.test/again', ...more })

async function setUp(before: Partial<UploadQueueItem> = {}) {
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer('POST /upload/start', json({ mediaId: 'new', sessionId: 'work', uploadUrl: 'https://files.test/new' }))
  cloud.answer('POST /upload/complete', done)
  cloud.answer('POST /upload/failed', done)
  cloud.answer('POST /upload/resume', resumed())
  cloud.answer('PUT /', stored)
  const row = { sessionId: 'rec-1', serverSessionId: null, ...before } as UploadQueueItem
  const percents: number[] = []
  const send = (leg: Leg = 'video') =>
    ensureLegUploaded(leg, FILE, START, {
      // Hands out the very object that persist writes to, so each step sees what the steps before
      // it recorded.
      current: () => row,
      persist: async (updates) => void Object.assign(row, updates),
      api: uploadApiFor({}),
      progress: (percent) => percents.push(percent),
    })
  const steps = () =>
    cloud
      .requestsOf()
      .map(({ url }) => url.split('/').at(-1))
      .join(' ')
  // Reads the first request of that step, even when there were several.
  const bodyOf = (step: string) => cloud.requestsOf(`POST /upload/${step}`)[0]?.json()
  return { cloud, row, percents, send, steps, bodyOf }
}

test('a new leg is on record before its bytes go, and confirmed only after the completion', async () => {
  const { cloud, row, percents, send, bodyOf } = await setUp()
  const rowsAtPut: object[] = []
  cloud.answer('PUT /', (request) => {
    // A copy, because persist goes on changing the same row; the reference would show its final
    // state.
    rowsAtPut.push({ ...row })
    return stored(request)
  })
  expect(await send('audio')).toEqual({ mediaId: 'new', sessionId: 'work' })
  expect(rowsAtPut).toEqual([{ sessionId: 'rec-1', serverSessionId: 'work', audioPendingMediaId: 'new' }])
  expect(row).toMatchObject({ audioMediaId: 'new', audioPendingMediaId: null })
  // toEqual treats an undefined key as absent, so this demands that the empty projectIds of START
  // are not sent.
  expect(await bodyOf('start')).toEqual({
    ...START,
    projectIds: undefined,
    sizeBytes: 4,
    idempotencyKey: 'desktop-screen:rec-1:audio:0',
  })
  // The whole set is compared, so any further header on the PUT fails the test.
  expect(Object.fromEntries(cloud.requestsOf('PUT')[0]?.headers ?? [])).toEqual({ 'content-type': 'video/webm' })
  expect(percents).toEqual([100])
})

/**
 * A list, because the test spreads it into the answers.
 */
const media = (status: string, more = {}) => [json({ status, ...more })]

// In the steps, 'old' is the look at the pending media, 'again' the PUT to the address that a
// resume gave, and 'new' the PUT after a fresh start. An id of null means that send rejects.
test.each([
  { when: 'is queued', media: media('queued'), steps: 'old', id: 'old' },
  { when: 'has its bytes', media: media('uploading'), steps: 'old complete', id: 'old' },
  {
    when: 'has none',
    media: media('uploading'),
    complete: [noBytes, done],
    steps: 'old complete failed resume again complete',
    id: 'old',
  },
  { when: 'has text', media: media('failed'), resume: notResumable('has_transcript'), steps: 'old resume', id: 'old' },
  {
    when: 'failed late',
    media: media('failed'),
    resume: notResumable('bytes_present'),
    steps: 'old resume complete',
    id: 'old',
  },
  { when: 'is gone', media: [json({}, 404)], steps: 'old start new complete', id: 'new' },
  { when: 'is deleted', media: media('queued', { deleted_at: 'today' }), steps: 'old start new complete', id: 'new' },
  {
    when: 'has another size',
    media: media('failed'),
    resume: resumed({ expectedSizeBytes: 9 }),
    steps: 'old resume start new complete',
    id: 'new',
  },
  { when: 'is out of reach', media: [unreachable], steps: 'old', id: null },
  {
    when: 'cannot be completed now',
    media: media('uploading'),
    complete: [json({}, 503)],
    steps: 'old complete',
    id: null,
  },
  { when: 'is in an unknown state', media: media('archived'), steps: 'old', id: null },
])('a pending media that $when', async ({ media, complete, resume, steps: expectedSteps, id }) => {
  // videoMediaId is set to null outright, since the check of the row after a failure expects null
  // and would not accept undefined.
  const { cloud, row, send, steps, bodyOf } = await setUp({ videoPendingMediaId: 'old', videoMediaId: null })
  cloud.answer('GET /media', ...media)
  if (complete) cloud.answer('POST /upload/complete', ...complete)
  if (resume) cloud.answer('POST /upload/resume', resume)
  expect(
    await send().then(
      ({ mediaId }) => mediaId,
      () => null,
    ),
  ).toBe(id)
  expect(steps()).toBe(expectedSteps)
  // After a failure the pending id must stay, or a later send could not take the same media up
  // again.
  expect(row).toMatchObject({ videoMediaId: id, videoPendingMediaId: id ? null : 'old' })
  // The key ends in 1 where a first start has 0, so the fresh start is not taken for a repeat of
  // the old one.
  if (id === 'new') expect((await bodyOf('start')).idempotencyKey).toBe('desktop-screen:rec-1:video:1')
})

test('a start that lost a race goes on with the media of the other', async () => {
  const { cloud, row, send, steps } = await setUp()
  cloud.answer('POST /upload/start', json({ code: 'START_UPLOAD_RACE', mediaId: 'old' }, 409))
  // The completion succeeds at once, so the other's bytes are there and no PUT is made.
  cloud.answer('GET /media', json({ status: 'uploading' }))
  expect(await send()).toMatchObject({ mediaId: 'old' })
  expect(steps()).toBe('start old complete')
  expect(row).toMatchObject({ videoMediaId: 'old', videoPendingMediaId: null })
})

test('a race that is lost to a media of no use is a failure, not a loop', async () => {
  const { cloud, send, steps } = await setUp()
  // This one answer serves both starts: the media it names is gone, a second start names it again,
  // and there it has to end.
  cloud.answer('POST /upload/start', json({ code: 'START_UPLOAD_RACE', mediaId: 'old' }, 409))
  cloud.answer('GET /media', json({}, 404))
  await expect(send()).rejects.toMatchObject({ code: 'START_UPLOAD_RACE' })
  expect(steps()).toBe('start old start')
})

test('a refused PUT is reported, and the next pass sends only the parts that storage lacks', async () => {
  const { cloud, row, percents, send, steps, bodyOf } = await setUp()
  cloud.answer('PUT /', json({}, 403), stored)
  // Even the report of the failure is refused, yet send must reject with the error of the PUT.
  cloud.answer('POST /upload/failed', json({}, 500))
  await expect(send()).rejects.toThrow('R2 video upload failed: 403')
  expect(await bodyOf('failed')).toEqual({ mediaId: 'new', error: 'R2 video upload failed: 403' })
  expect(row).toMatchObject({ videoPendingMediaId: 'new' })

  const parts = [1, 2].map((partNumber) => ({ partNumber, url: `https://files.test/part-${partNumber}` }))
  // Storage holds part 1, 'ab', already. With parts of two bytes, only 'cd' is left to send.
  const held = { PartNumber: 1, ETag: 'held' }
  cloud.answer('GET /media', ...media('failed'))
  cloud.answer(
    'POST /upload/resume',
    resumed({ multipartUpload: { uploadId: 'u', partSizeBytes: 2, parts, uploadedParts: [held] } }),
  )
  await send()
  expect(steps()).toBe('start new failed new resume part-2 complete')
  expect(await cloud.requestsOf('PUT /part-2')[0]?.text()).toBe('cd')
  // The completion lists the held part with the ETag from the resume next to the one just sent.
  expect((await bodyOf('complete')).multipartUpload).toEqual({
    uploadId: 'u',
    parts: [held, { PartNumber: 2, ETag: 'sent' }],
  })
  expect(percents.at(-1)).toBe(100)
})

test('an upload that outlives the addresses of its parts goes on with new ones, unless these are refused too', async () => {
  const { cloud, row, send, steps } = await setUp()
  const partsAt = (...names: string[]) =>
    names.map((name, index) => ({ partNumber: index + 1, url: `https://files.test/${name}` }))
  const held = [{ PartNumber: 1, ETag: 'sent' }]
  const started = { uploadId: 'u', partSizeBytes: 2, parts: partsAt('old-1', 'old-2') }
  const renewed = { ...started, parts: partsAt('new-1', 'new-2'), uploadedParts: held }
  cloud.answer('POST /upload/start', json({ mediaId: 'new', sessionId: 'work', multipartUpload: started }))
  cloud.answer('POST /upload/resume', resumed({ uploadUrl: undefined, multipartUpload: renewed, resumedParts: 1 }))
  // Used up in order: old-1 is stored, old-2 is refused, and so is new-2 at its renewed address.
  // The last answer is left for the second send.
  cloud.answer('PUT /', stored, json({}, 403), json({}, 403), stored)
  await expect(send()).rejects.toThrow('403')
  // Part 1 is not sent again after the resume, since uploadedParts names it.
  expect(steps()).toBe('start old-1 old-2 failed resume new-2 failed resume')

  cloud.answer('GET /media', ...media('failed'))
  await send()
  // Only the end is matched, as the steps of the first send come before it.
  expect(steps()).toMatch(/ resume new-2 complete$/)
  expect(row).toMatchObject({ videoMediaId: 'new' })
})

// The rows differ in one thing at a time: fewer parts than the network would allow cap the number,
// saveData brings it down to 1, a slow downlink counts for more than a '4g' label, and an unknown
// network gets 3.
test.each([
  { network: { downlink: 100 }, size: 600, parts: 50, atOnce: 5 },
  { network: { downlink: 100 }, size: 200, parts: 20, atOnce: 4 },
  { network: { downlink: 100 }, size: 200, parts: 2, atOnce: 2 },
  { network: { downlink: 100, saveData: true }, size: 200, parts: 20, atOnce: 1 },
  { network: { downlink: 1.5, effectiveType: '4g' }, size: 200, parts: 20, atOnce: 1 },
  { network: { effectiveType: '3g' }, size: 200, parts: 20, atOnce: 2 },
  { network: {}, size: 200, parts: 20, atOnce: 3 },
])('$size MiB in $parts parts over $network go $atOnce at once', ({ network, size, parts, atOnce }) => {
  expect(getMultipartConcurrency(size * MIB, parts, network)).toBe(atOnce)
})

// A dot in a folder's name is no extension, case does not matter, and an extension that does not
// fit the kind falls back to that kind's WebM type.
test.each([
  ['C:\\a.mp4\\clip', 'video', 'video/webm'],
  ['/a/clip.MP4', 'video', 'video/mp4'],
  ['clip.m4a', 'video', 'video/webm'],
  ['clip.m4a', 'audio', 'audio/mp4'],
  [undefined, 'audio', 'audio/webm'],
] as const)('%s as %s is %s', (name, kind, type) => {
  expect(getMimeForFilename(name, kind)).toBe(type)
})

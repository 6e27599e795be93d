/*
 * Runs the saving of live recordings against a fake cloud and a fake main process, first for
 * finished recordings and then for ones that are uploaded while they grow. `setUp` installs
 * answers for a smooth upload, and a test overrides single routes to bring in failures. Storage
 * answers and presigned URLs both carry the part number, so the requests show which parts were
 * sent, in which order and how often. Waits between retries are cut to zero.
 */
import { liveDiscard } from '@bridge/namespaces/live-discard'
import { saveQueue } from '@bridge/namespaces/save-queue'
import { createWavBlob } from '@renderer/lib/audio/wav-blob'
import { parseWavLayout } from '@shared/audio/wav'
import { type CloudAnswer, fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { IncrementalUploader, MAX_PART_RETRIES, PART_RETRY_BACKOFF_MS } from './incremental-uploader'
import {
  FINALIZE_RETRY_DELAYS_MS,
  finalizeStreamingSession,
  multipartUploadAudio,
  multipartUploadToR2,
} from './live-upload'
import { getLiveUnsentRanges, storeLiveUnsentRanges } from './unsent-ranges'

const SESSION = 'POST /streaming/session/s1'
/**
 * Five bytes, so a part size of 2 gives three parts: `aa`, `bb` and `c`.
 */
const AUDIO = new Blob(['aabbc'])
const UNSENT = [{ startMs: 0, endMs: 500 }]
const IDS = { transcriptId: 't', mediaId: 'm' }
/**
 * The fill value marks the bytes of each chunk, so a test can find where one chunk ends inside a
 * part.
 */
const megabytes = (count: number, fill = 0) => new Blob([new Uint8Array(count * 1024 * 1024).fill(fill)])
/**
 * The ETag is the path of the PUT, so part 2 gets `/2` and can be told from an ETag that the cloud
 * listed.
 */
const stored: CloudAnswer = (request) => new Response(null, { headers: { ETag: new URL(request.url).pathname } })

async function setUp(partSize?: number) {
  const cloud = fakeCloud()
  await storeSession()
  // Without a `partSize` the start reply names none, and the default of 5 MB applies.
  cloud.answer(`${SESSION}/multipart/start`, json({ uploadId: 'u', storagePath: 'started', partSize }))
  cloud.answer(`${SESSION}/multipart/presign`, async (request) =>
    Response.json({ url: `https://files.test/${(await request.json()).partNumber}` }),
  )
  cloud.answer(`${SESSION}/multipart/complete`, json({ storagePath: 'whole' }))
  cloud.answer('PUT /', stored)
  fakeDesktop.handle(liveDiscard.markConfirmed, () => {})
  fakeDesktop.handle(saveQueue.recordIncrementalPart, ({ part }) => ({
    success: true as const,
    totalParts: part.partNumber,
    totalBytes: 0,
  }))

  // The real timer is taken before the spy replaces it. Otherwise the mock would call itself
  // without end.
  const { setTimeout } = globalThis
  // Only the waits listed for retries shrink to 0. Other timers, such as request limits, keep
  // their length and do not fire early.
  const isRetry = (ms = 0) => [...FINALIZE_RETRY_DELAYS_MS, ...PART_RETRY_BACKOFF_MS].includes(ms)
  const timers = vi.spyOn(globalThis, 'setTimeout')
  timers.mockImplementation((run, ms, ...args) => setTimeout(run, isRetry(ms) ? 0 : ms, ...args))
  onTestFinished(() => timers.mockRestore())

  const completions = () =>
    Promise.all(cloud.requestsOf(`${SESSION}/multipart/complete`).map((request) => request.json()))
  const puts = () => cloud.requestsOf('PUT').map(({ url }) => Number(url.split('/').at(-1)))
  return { cloud, completions, puts }
}

describe('a finished recording', () => {
  test('is completed again until the service names it, with the parts that it missed', async () => {
    const { cloud, completions, puts } = await setUp(2)
    await storeLiveUnsentRanges('s1', UNSENT)
    // The cloud misses parts 1 and 2 here, but its list below holds part 1. Only part 2 is
    // therefore sent again, which makes the PUTs 1, 2, 3, 2.
    const missed = json({ results: [1, 2].map((partNumber) => ({ success: false, partNumber })) }, 409)
    // Four answers for the first try and its three retries: no connection, a success whose ids are
    // unusable, a 409 that names missed parts, and at last both ids, one with spaces to be
    // trimmed.
    const answers = [unreachable, json({ success: true, transcriptId: ' ' }), missed, json({ ...IDS, mediaId: ' m ' })]
    cloud.answer(`${SESSION}/multipart/complete`, ...answers)
    cloud.answer(`${SESSION}/multipart/list`, json({ parts: [{ partNumber: 1, ETag: 'listed' }] }))

    expect(await multipartUploadAudio('s1', AUDIO, [], 3, 'a.webm', 1)).toEqual(IDS)
    expect(puts()).toEqual([1, 2, 3, 2])
    // The listed ETag of part 1 replaces the `/1` from the upload itself, while parts 2 and 3 keep
    // their own.
    const parts = ['listed', '/2', '/3'].map((ETag, index) => ({ partNumber: index + 1, ETag }))
    expect((await completions()).at(-1)).toMatchObject({
      uploads: [{ parts, expectedParts: 3 }],
      recordedAt: '1970-01-01T00:00:00.001Z',
      liveUnsentRanges: UNSENT,
    })
    expect(await getLiveUnsentRanges('s1')).toBeUndefined()
  })

  // The refusals end at the first answer. A 200 without ids is worth repeating, so it takes one
  // try and three retries, 4 requests, before the missing fields are reported.
  test.each([
    { answer: json({}, 403), requests: 1, error: { message: expect.stringContaining('failed (403)') } },
    { answer: json({ code: 'GONE' }, 410), requests: 1, error: { message: expect.stringContaining('failed (410)') } },
    { answer: json({ code: 'SESSION_DISCARDED' }, 410), requests: 1, error: { name: 'LiveSessionDiscardedError' } },
    { answer: json({}), requests: 4, error: { httpStatus: 200, missingFields: ['transcriptId', 'mediaId'] } },
  ])('fails after $requests completions with $error', async ({ answer, requests, error }) => {
    const { cloud, completions } = await setUp()
    cloud.answer(`${SESSION}/multipart/complete`, answer)
    await expect(multipartUploadAudio('s1', AUDIO, [], 3, 'a.webm')).rejects.toMatchObject(error)
    expect(await completions()).toHaveLength(requests)
  })

  test('in one form keeps its unsent ranges until it is saved', async () => {
    const { cloud } = await setUp()
    await storeLiveUnsentRanges('s1', UNSENT)
    // The first answer fails and the second succeeds. The second form can only carry the ranges if
    // the failure left them stored.
    cloud.answer(`${SESSION}/finalize`, json({ error: 'The disk is full' }, 500), json(IDS))
    await expect(finalizeStreamingSession('s1', AUDIO, [], 3, 'a.webm')).rejects.toThrow('The disk is full')
    expect(await finalizeStreamingSession('s1', AUDIO, [], 3, 'a.webm', 1)).toEqual(IDS)
    // Index 1 is the second attempt, the only one that was given an end time. Its 1 ms becomes the
    // `recordedAt` checked below.
    const form = await cloud.requestsOf()[1]?.formData()
    expect(form?.get('liveUnsentRanges')).toBe(JSON.stringify(UNSENT))
    expect(form?.get('recordedAt')).toBe('1970-01-01T00:00:00.001Z')
    expect(await getLiveUnsentRanges('s1')).toBeUndefined()
  })

  test('is stored under the path of the start when the completion names none', async () => {
    const { cloud } = await setUp()
    cloud.answer(`${SESSION}/multipart/complete`, json({}))
    expect(await multipartUploadToR2('s1', AUDIO, 'a.wav')).toEqual({ storagePath: 'started' })
    expect(await cloud.requestsOf()[0]?.json()).toMatchObject({ contentType: 'audio/wav' })
    expect(cloud.requestsOf(`${SESSION}/multipart/complete?skipFinalize=true`)).toHaveLength(1)
  })

  // The guard stands before the first request on all three ways of saving, so not even a start
  // reaches the cloud.
  test.each([multipartUploadAudio, finalizeStreamingSession])('sends nothing once it was discarded', async (save) => {
    const { cloud } = await setUp()
    fakeDesktop.handle(liveDiscard.isDiscarded, () => true)
    await expect(save('s1', AUDIO, [], 3, 'a.webm')).rejects.toMatchObject({ code: 'SESSION_DISCARDED' })
    await expect(multipartUploadToR2('s1', AUDIO, 'a.webm')).rejects.toMatchObject({ code: 'SESSION_DISCARDED' })
    expect(cloud.requestsOf()).toEqual([])
  })

  test('becomes a WAV from samples and Blobs', async () => {
    // The `subarray` is a view that begins two bytes into its buffer. Writing the whole buffer
    // would let the leading 0 slip in, and the data would be 8 bytes instead of 6.
    const wav = createWavBlob([Int16Array.of(0, 1, -2).subarray(1), new Blob([Int16Array.of(3)])])
    const bytes = new Uint8Array(await wav.arrayBuffer())
    expect(parseWavLayout(bytes, wav.size)).toMatchObject({ sampleRate: 16_000, channels: 1, dataBytes: 6 })
    // The samples begin after the 44 bytes of the header.
    expect([...new Int16Array(bytes.buffer, 44)]).toEqual([1, -2, 3])
  })
})

describe('a recording that grows', () => {
  test('is sent from 25 MB on, in order, and every part is recorded', async () => {
    const { cloud, completions, puts } = await setUp()
    const uploader = new IncrementalUploader('s1', 'a.webm')
    // 24 MB stay under the threshold: nothing is sent, and `finish` rejects because no multipart
    // upload was begun.
    await uploader.pushChunk(megabytes(24, 1))
    await expect(uploader.finish()).rejects.toThrow('burst path')
    expect(cloud.requestsOf()).toEqual([])

    cloud.answer(`${SESSION}/multipart/start`, unreachable, json({ uploadId: 'u', storagePath: 'started' }))
    // 26 MB pass the threshold, but the start fails. The push rejects, yet its bytes stay
    // buffered, as the sizes below add up to all 32 MB.
    await expect(uploader.pushChunk(megabytes(2, 2))).rejects.toThrow('Network error')
    // Part 1 is put three times: the first answer has no ETag, the second is a 503, and the third
    // is accepted.
    cloud.answer('PUT /', () => new Response(), json({}, 503), stored)
    cloud.answer(`${SESSION}/multipart/complete`, unreachable, json({ storagePath: 'whole' }))
    // Not awaited on purpose: `finish` has to wait for the pushes still under way.
    void uploader.pushChunk(megabytes(6, 3))
    await expect(uploader.finish()).rejects.toThrow('Network error')
    // The failed completion can be repeated. Once it succeeds, a further `finish` returns the same
    // path without another request, hence two completions in all.
    expect([await uploader.finish(), await uploader.finish()]).toEqual(['whole', 'whole'])

    expect(puts()).toEqual([1, 1, 1, 2, 3, 4, 5, 6, 7])
    // Part 6 covers the megabytes from 25 to 30. The chunk of twos ends at 26, so the value
    // changes after the part's first megabyte.
    const sixth = new Uint8Array((await cloud.requestsOf('PUT /6')[0]?.arrayBuffer()) ?? [])
    expect([sixth[2 ** 20 - 1], sixth[2 ** 20]]).toEqual([2, 3])
    const recorded = fakeDesktop.callsOf(saveQueue.recordIncrementalPart).map(([{ part }]) => part)
    expect(recorded.map(({ sizeBytes }) => sizeBytes / 2 ** 20)).toEqual([5, 5, 5, 5, 5, 5, 2])
    expect(await completions()).toMatchObject([{}, { uploads: [{ parts: recorded, expectedParts: 7 }] }])
  })

  // Three parts are already stored, given out of order, so the next one to be sent must be number
  // 4.
  function resumed() {
    const uploader = new IncrementalUploader('s1', 'a.webm')
    const parts = [2, 1, 3].map((partNumber) => ({ partNumber, ETag: 'earlier', sizeBytes: 2 }))
    uploader.resumeFromPersistedState({ uploadId: 'u', storagePath: 'started', parts, partSize: 2 })
    return uploader
  }

  test('sends nothing past a part that could not be recorded', async () => {
    const { puts } = await setUp()
    // The PUT itself succeeds, and only the recording of the part fails. That counts as a failed
    // attempt, so part 4 is put again until the retries run out.
    fakeDesktop.handle(saveQueue.recordIncrementalPart, () => ({ success: false as const, error: 'disk full' }))
    const uploader = resumed()
    // The second push is queued behind the first and finds the uploader already failed. It rejects
    // without a PUT of its own.
    const pushes = await Promise.allSettled([uploader.pushChunk(AUDIO), uploader.pushChunk(AUDIO)])
    expect(pushes.map((push) => push.status === 'rejected' && push.reason.message)).toEqual([
      expect.stringContaining('disk full'),
      expect.stringContaining("terminal state 'failed'"),
    ])
    await expect(uploader.finish()).rejects.toThrow('failed state')
    expect(puts()).toEqual(Array(MAX_PART_RETRIES).fill(4))
  })

  test('records no part after an abort', async () => {
    const { cloud } = await setUp()
    const uploader = resumed()
    // The abort arrives while the PUT is under way, and storage still accepts the part. It must
    // not be recorded all the same, and the buffer must be emptied.
    cloud.answer('PUT /', (request) => {
      uploader.abort('discarded')
      return stored(request)
    })
    await expect(uploader.pushChunk(AUDIO)).rejects.toThrow('discarded')
    expect([uploader.getState(), uploader.getBufferedBytes()]).toEqual(['failed', 0])
    expect(fakeDesktop.callsOf(saveQueue.recordIncrementalPart)).toEqual([])
  })
})

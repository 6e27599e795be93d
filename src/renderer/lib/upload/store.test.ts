import { type UploadQueueRow, uploadQueue } from '@bridge/namespaces/upload-queue'
import { deferred } from '@shared/deferred'
import { DAY, SECOND } from '@shared/time/durations'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { beforeEach, expect, test } from 'vitest'
import { getUploadAggregateLabel } from './labels'
import { itemToRow, type UploadQueueItem } from './queue-item'
import { CANCELLED_BY_USER, cancelUpload, useUploadStore } from './store'

const store = useUploadStore.getState()
const queue = () => useUploadStore.getState().queue

function item(id: string, changes: Partial<UploadQueueItem> = {}): UploadQueueItem {
  const noIds = { audioMediaId: null, videoMediaId: null, serverSessionId: null }
  const counts = { progress: 0, duration: 5, retryCount: 0, createdAt: 1, updatedAt: 1 }
  const state = { status: 'pending', phase: 'audio', error: null, isNativeRecording: true } as const
  return { id, sessionId: id, friendlyName: id, ...noIds, ...counts, ...state, ...changes }
}

function storeRows(...items: UploadQueueItem[]): void {
  fakeDesktop.handle(uploadQueue.getAll, () => items.map(itemToRow) as UploadQueueRow[])
}

beforeEach(() => useUploadStore.setState({ queue: [], loaded: false }))

test('an upload comes back from its row as it was, and only changed columns are written', async () => {
  const upload = item('a', {
    kind: 'meeting-video',
    screenshotsPosted: ['s1'],
    videoPendingMediaId: 'v',
    videoAttempt: 2,
  })
  storeRows(upload)
  await store.loadFromDb()
  expect(queue()).toEqual([{ ...upload, nextAttemptAt: 0, audioPendingMediaId: null, audioAttempt: 0 }])

  await expect(store.syncUpdateToDb('a', { audioMediaId: null, isNativeRecording: false })).rejects.toThrow()
  expect(fakeDesktop.callsOf(uploadQueue.update)).toEqual([['a', { audio_media_id: null, is_native_recording: 0 }]])
})

test('memory holds when the table cannot be written, and the next upload is the first that is due', async () => {
  // The clock has been set back since.
  const dayAhead = Date.now() + DAY
  const notDue = [
    item('done', { status: 'completed' }),
    item('file', { kind: 'file' }),
    item('later', { nextAttemptAt: Date.now() + 20 * SECOND }),
  ]
  for (const upload of [...notDue, item('due', { nextAttemptAt: dayAhead })]) await store.enqueue(upload)
  expect(store.getNextPending()?.id).toBe('due')
  store.removeItem('due')
  store.clearCompleted()
  expect([store.getNextPending(), queue().map(({ id }) => id)]).toEqual([null, ['file', 'later']])

  await store.loadFromDb()
  expect(useUploadStore.getState()).toMatchObject({ queue: [], loaded: true })
})

test('a cancel stops the transfer and reports the leg in flight, never the confirmed one', async () => {
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer('POST /upload/failed', json({}, 500))
  useUploadStore.setState({ queue: [item('a', { audioMediaId: 'sound', videoPendingMediaId: 'video' }), item('b')] })
  const controller = new AbortController()
  store.registerAbortController('a', controller)
  await Promise.all([cancelUpload('a'), cancelUpload('b')])

  const cancelled = { status: 'failed', error: CANCELLED_BY_USER }
  expect(controller.signal.aborted).toBe(true)
  expect(queue()).toMatchObject([cancelled, cancelled])
  expect(fakeDesktop.callsOf(uploadQueue.update)[0]).toEqual(['a', cancelled])
  const reports = await Promise.all(cloud.requestsOf().map((request) => request.json()))
  expect(reports).toEqual([{ mediaId: 'video', error: 'cancelled_by_user' }])
})

test("a reload keeps this window's progress, and follows a cancel in another window", async () => {
  const controller = new AbortController()
  await store.enqueue(item('a', { status: 'uploading' }))
  store.registerAbortController('a', controller)
  store.updateItem('a', { progress: 40 })
  storeRows(item('a', { status: 'uploading' }))
  await store.loadFromDb()
  expect(store.getActiveUpload()?.progress).toBe(40)

  storeRows(item('a', { status: 'failed', error: CANCELLED_BY_USER }))
  await store.loadFromDb()
  expect([controller.signal.aborted, store.getActiveUpload()]).toEqual([true, null])
})

test('an upload queued while the table is being read stays in the queue', async () => {
  const rows: UploadQueueItem[] = []
  const answer = deferred()
  fakeDesktop.handle(uploadQueue.getAll, async () => {
    const read = rows.map(itemToRow) as UploadQueueRow[]
    await answer.promise
    return read
  })
  const loading = store.loadFromDb()
  rows.push(item('a'))
  await store.enqueue(item('a'))
  answer.resolve()
  await loading
  expect(store.getNextPending()?.id).toBe('a')
})

test.each<[string, Partial<UploadQueueItem>[]]>([
  ['', []],
  ['Upload failed', [{ status: 'uploading' }, { status: 'failed' }]],
  ['Uploading video, 42%', [{ status: 'uploading', phase: 'video', progress: 42.6 }, {}]],
  [
    'Starting transcription (2)',
    [{ status: 'uploading' }, { status: 'uploading', phase: 'transcription', updatedAt: 2 }],
  ],
  ['Upload complete', [{ status: 'completed' }]],
  ['Waiting to upload', [{ status: 'completed' }, {}]],
])('the queue reads "%s"', (label, uploads) => {
  expect(getUploadAggregateLabel(uploads.map((changes) => item('a', changes)))).toBe(label)
})

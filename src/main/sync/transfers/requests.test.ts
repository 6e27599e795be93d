/*
 * Drives the requests to sync a recording now, or to stop that, through the desktop bridge against
 * the test cloud of `setUpSync`. The tests add rows, let chosen cloud paths hang or fail, and
 * compare the reply, the row in the database and the transfers in the queue state. A hanging path
 * holds a sync at a known step until the returned function is called, so the checks made in
 * between depend on that order. Polling for the count of cloud requests makes sure that the step
 * has been reached before the test goes on.
 */
import { randomBytes } from 'node:crypto'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { updateRows } from '@main/database/rows'
import { setSyncScope } from '@main/database/sync/pending-sync-levels'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { setCurrentUserId } from '@main/session'
import { asStagingId, asUserId } from '@shared/ids'
import { setUpSync } from '@test/fixtures/sync'
import { expect, onTestFinished, test } from 'vitest'
import { transferEvents } from '../transfer-events'
import { startTransfers } from './start'

const TALK = asStagingId('talk')
const RECOVER = '/recover-offline'

/**
 * Starts the transfers on top of the sync service of the fixture and stops them with the test, so
 * that no listener or timer outlives it. `transfers` asks for the queue state anew on each call,
 * which is why it can be handed to `expect.poll` as it is.
 */
async function setUp() {
  const { desktop, recordings, service, ...rest } = await setUpSync()
  const { stop } = startTransfers({ recordings, sync: service })
  onTestFinished(() => stop?.())
  const transfers = async () => (await desktop.offline.sync.getQueueState()).transfers
  return { ...rest, service, recordings, queue: desktop.offline.queue, transfers }
}

test('a recording that was kept here goes to the cloud now, before the others, and its sound with it', async () => {
  const { cloud, ben, queue, service, add, listCloud, soundOf, transfers } = await setUp()
  add('waiting-1')
  add('waiting-2')
  add('talk', { sync_scope: 'local' }, {}, randomBytes(1000))
  // Only the first request hangs. The talk still has the level `local` at that time, so the drain
  // is held at one of the waiting rows when the request for the talk comes in.
  const answer = cloud.fail({ kind: 'hang', path: RECOVER, times: 1 })
  const drain = service.flushOnce()
  await expect.poll(() => cloud.requestsTo(RECOVER)).toHaveLength(1)
  const sent = queue.syncToCloudNow(TALK, ' Board  call ')
  // The name arrives with its spaces cleaned up. The transfer runs already, but can be stopped as
  // long as nothing of the talk itself has been sent.
  await expect.poll(transfers).toMatchObject([{ name: 'Board call', status: 'running', stoppable: true }])
  answer()
  const reply = await sent
  const [copy] = await listCloud()
  expect(reply).toEqual({
    ok: true,
    clientStagingId: 'talk',
    serverTranscriptId: copy?.id,
    serverMediaId: copy?.mediaId,
    mediaPending: false,
  })
  expect(await soundOf(copy?.mediaId ?? '')).toBeTruthy()
  expect(await transfers()).toMatchObject([{ status: 'done', serverTranscriptId: copy?.id }])
  await drain
  expect(await queue.syncToCloudNow(TALK)).toMatchObject({ code: 'ALREADY_SYNCED' })
  // Both the row and the transfer belong to Ada, so after the switch Ben gets `NOT_FOUND` and an
  // empty list, though the tracker is the same.
  setCurrentUserId(ben.id)
  expect([await queue.syncToCloudNow(TALK), await transfers()]).toMatchObject([{ code: 'NOT_FOUND' }, []])
})

test('a transfer ends when the person takes back the sound that is on its way', async () => {
  const { db, ada, cloud, queue, service, add, rowOf, transfers } = await setUp()
  add('talk', { sync_scope: 'audio' }, {}, randomBytes(1000))
  // The first run brings over the words but cannot start the sound, which leaves a synced row that
  // still owes its media. Only then is the fault lifted, and the last step of the upload made to
  // hang.
  const recover = cloud.fail({ kind: 'status', status: 503, path: '/upload/start' })
  await service.flushOnce()
  expect(rowOf('talk')).toMatchObject({ state: 'synced', media_upload_pending: 1 })
  recover()
  cloud.fail({ kind: 'hang', path: '/upload/complete' })
  const sent = queue.syncToCloudNow(TALK)
  await expect.poll(() => cloud.requestsTo('/upload/complete')).toHaveLength(1)
  // The level drops to text while the sound waits for its last answer. The reply then owes no
  // sound, with a null media id and nothing pending, and the transfer counts as done and not as
  // failed.
  setSyncScope(db, asUserId(ada.id), TALK, 'text')
  emitLocalRecordingsChanged()
  expect(await sent).toMatchObject({ ok: true, serverMediaId: null, mediaPending: false })
  expect(await transfers()).toMatchObject([{ status: 'done' }])
})

test('a screen video that follows its recording is listed under the name of that', async () => {
  const { ada, queue, service, add, rowOf, transfers } = await setUp()
  add('talk')
  await queue.renameLocalRow(TALK, 'Board call')
  await service.flushOnce()
  // With the row gone, the name can no longer come from there. It is found through the local
  // title, which outlives the row.
  expect(rowOf('talk')).toBeNull()
  const about = { clientStagingId: TALK, userId: asUserId(ada.id) }
  transferEvents.emit('video-leg-progress', { ...about, stage: 'compressing', fraction: 0.5 })
  expect(await transfers()).toMatchObject([{ leg: 'video', name: 'Board call', compressPercent: 50 }])
})

test('the reply tells why a recording has not arrived', async () => {
  const { cloud, queue, service, add, transfers } = await setUp()
  add('talk', { sync_scope: 'local' })
  // `times: 1` refuses just the first request, so the later steps of this test meet the cloud
  // without this fault.
  cloud.fail({ kind: 'status', status: 413, body: { code: 'TOO_LARGE', error: 'No' }, path: RECOVER, times: 1 })
  const refused = { ok: false, code: 'SYNC_FAILED', error: 'TOO_LARGE: No', status: 413, syncErrorCode: 'TOO_LARGE' }
  expect(await queue.syncToCloudNow(TALK, null, 'text')).toEqual(refused)
  expect(await transfers()).toMatchObject([{ status: 'failed', failure: 'other' }])

  const answer = cloud.fail({ kind: 'hang', path: RECOVER })
  // Running out of `waitMs` ends the wait and not the sending. The second request, after the
  // refused one, still hangs, so a new sync and a stop are both turned down.
  expect(await service.syncNow(TALK, { waitMs: 100 })).toMatchObject({ code: 'FLUSH_TIMED_OUT' })
  await expect.poll(() => cloud.requestsTo(RECOVER)).toHaveLength(2)
  expect(await queue.syncToCloudNow(TALK)).toMatchObject({ code: 'ALREADY_SYNCING' })
  expect(await queue.stopCloudSync(TALK)).toMatchObject({ code: 'ALREADY_SENDING' })
  // The cloud goes down before the held request is let go, so the next try reaches no server and
  // the reply carries `NETWORK_UNREACHABLE`.
  await cloud.stop()
  answer()
  await service.flushOnce()
  expect(await queue.syncToCloudNow(TALK)).toMatchObject({ code: 'SYNC_FAILED', syncErrorCode: 'NETWORK_UNREACHABLE' })
  expect(await queue.trashLocalRow(TALK)).toMatchObject({ ok: true })
  expect(await queue.syncToCloudNow(TALK)).toMatchObject({ code: 'NOT_FOUND' })
  // The transfer had failed before. Trashing the recording withdraws it, and that turns a failed
  // entry into a stopped one.
  expect(await transfers()).toMatchObject([{ status: 'stopped' }])
})

test('a sync can be stopped while the summary is made, and nothing has been sent', async () => {
  const { cloud, queue, service, add, rowOf, transfers } = await setUp()
  // A row that is still `enriching` holds its sync back, which leaves time to stop it before any
  // request is made.
  add('talk', { sync_scope: 'local', initial_state: 'enriching' })
  const sent = queue.syncToCloudNow(TALK, 'Call', 'text')
  await expect.poll(transfers).toMatchObject([{ waitingFor: 'summary', stoppable: true }])
  expect(await queue.trashLocalRow(TALK)).toMatchObject({ code: 'SYNCING' })
  expect(await queue.stopCloudSync(TALK)).toEqual({ ok: true, scopeFlipsCleared: 0 })
  expect(await sent).toMatchObject({ code: 'STOPPED' })
  expect(await transfers()).toMatchObject([{ status: 'stopped' }])
  // A flush after the stop proves that the recording does not go out later: its level is `local`
  // again and the cloud has seen no request.
  await service.flushOnce()
  expect(rowOf('talk')).toMatchObject({ sync_scope: 'local' })
  expect(cloud.requestsTo(RECOVER)).toEqual([])
})

// Each case sets one sign that something of the recording has reached the cloud, or may have. One
// such sign is enough to refuse the stop.
test.each<[what: string, row: Partial<OfflineSyncRow>]>([
  ['uploading', { state: 'uploading' }],
  ['sent in part', { audio_media_id: 'm' }],
  ['in the cloud', { state: 'synced', server_transcript_id: 't', server_media_id: 'm' }],
  ['tried before', { retry_count: 1 }],
  ['perhaps in the cloud', { error_text: 'NETWORK_UNREACHABLE' }],
])('a recording that is %s cannot be stopped', async (_, row) => {
  const { db, queue, add, rowOf } = await setUp()
  add('talk')
  // The condition `true` matches every row of the table, which here is the one just added.
  updateRows(db, 'offline_pending_sync', row, 'true')
  expect(await queue.stopCloudSync(TALK)).toMatchObject({ code: 'ALREADY_SENDING' })
  // A refused stop leaves the row as it was, its level included.
  expect(rowOf('talk')).toMatchObject({ ...row, sync_scope: 'text' })
})

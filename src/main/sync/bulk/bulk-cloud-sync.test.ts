import { randomBytes } from 'node:crypto'
import type { CloudSyncLevel } from '@bridge/namespaces/offline/cloud-requests'
import { saveLocalTitle } from '@main/database/local/titles'
import { updateRows } from '@main/database/rows'
import { writeSetting } from '@main/database/settings'
import { listBulkItems } from '@main/database/sync/bulk-cloud-sync'
import type { NewSyncRow } from '@main/database/sync/pending-sync'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { asStagingId, asUserId } from '@shared/ids'
import { setUpSync } from '@test/fixtures/sync'
import { expect, onTestFinished, test } from 'vitest'
import { startTransfers } from '../transfers/start'
import { startBulkSync } from './start'

const RECOVER = '/recover-offline'

async function setUp() {
  const { db, desktop, recordings, cloud, ada, ben, service, startService, add, rowOf, listCloud } = await setUpSync()

  function start(sync = service) {
    const services = [startTransfers({ recordings, sync }), startBulkSync({ sync })]
    for (const each of services) onTestFinished(() => each.stop?.())
    return async () => {
      for (const each of [...services, sync]) await each.stop?.()
    }
  }
  return {
    db,
    ben,
    cloud,
    rowOf,
    sync: service,
    stop: start(),
    restart() {
      const sync = startService()
      start(sync)
      return sync
    },
    queue: desktop.offline.queue,
    bulk: async () => (await desktop.offline.sync.getQueueState()).bulk,
    itemsOf: () => listBulkItems(db, asUserId(ada.id)).map((item) => [item.client_staging_id, item.state]),
    enqueue: (ids: string[], level: CloudSyncLevel = 'text') =>
      desktop.offline.queue.bulkSyncEnqueue({
        items: ids.map((id) => ({ clientStagingId: asStagingId(id), name: 'Local recording' })),
        level,
      }),
    /** Kept on this computer. */
    keep(id: string, row: Partial<NewSyncRow> = {}) {
      add(id, { sync_scope: 'local', source_filename: id, ...row }, {}, randomBytes(1000))
      emitLocalRecordingsChanged()
    },
    listCloud: async () => (await listCloud()).map(({ fileName, syncScope }) => [fileName, syncScope]).sort(),
  }
}

test('a run takes what is kept here, one by one, and can be paused, cancelled and repeated', async () => {
  const { db, keep, ben, cloud, queue, enqueue, bulk, itemsOf, rowOf, listCloud } = await setUp()
  for (const id of ['a', 'b', 'c', 'd']) keep(id)
  saveLocalTitle(db, asStagingId('a'), 'Budget', 'v1')
  // Not sent yet, or it would take the answers that are meant for the others.
  keep('bound', { sync_scope: 'text', initial_state: 'enriching' })
  keep('theirs', { user_id: asUserId(ben.id) })
  const answer = cloud.fail({ kind: 'hang', path: RECOVER, afterWork: true })
  const receipt = await enqueue(['a', 'b', 'bound', 'theirs', 'nowhere', 'a'], 'audio')
  expect(receipt).toEqual({ ok: true, queued: 2, alreadyQueued: 0, alreadyInCloud: 1, notFound: 2 })
  await expect.poll(() => cloud.requestsTo(RECOVER)).toHaveLength(1)
  expect(await bulk()).toMatchObject({ total: 2, waiting: 1, paused: false, running: { name: 'Budget' } })
  expect(rowOf('b')).toMatchObject({ sync_scope: 'local', state: 'synced' })

  expect(await queue.bulkSyncControl('pause')).toEqual({ ok: true, changed: 1 })
  expect(await enqueue(['b', 'c', 'd'])).toMatchObject({ queued: 2, alreadyQueued: 1 })
  answer()
  await expect.poll(bulk).toMatchObject({ done: 1, waiting: 3, paused: true, running: null })
  cloud.fail({ kind: 'status', status: 413, path: RECOVER, times: 1 })
  expect(await queue.bulkSyncControl('resume')).toEqual({ ok: true, changed: 3 })
  await expect.poll(bulk).toMatchObject({ done: 3, failed: 1, waiting: 0 })
  expect(await queue.bulkSyncControl('retry-failed')).toEqual({ ok: true, changed: 1 })
  await expect.poll(bulk).toMatchObject({ total: 4, done: 4 })
  expect(itemsOf()).toHaveLength(4)
  expect(await listCloud()).toEqual(
    expect.arrayContaining([
      ['a', 'audio'],
      ['b', 'audio'],
      ['c', 'text'],
      ['d', 'text'],
    ]),
  )
  expect(await queue.bulkSyncControl('clear')).toEqual({ ok: true, changed: 4 })
  expect(await bulk()).toBeNull()
})

test('a cancelled run leaves the waiting recordings here, and a restart goes on with the one that was being sent', async () => {
  const { keep, cloud, queue, stop, restart, enqueue, bulk, itemsOf, rowOf, listCloud } = await setUp()
  for (const id of ['a', 'b', 'c', 'd']) keep(id)
  cloud.fail({ kind: 'hang', path: RECOVER, afterWork: true })
  await enqueue(['a', 'b'])
  await expect.poll(() => cloud.requestsTo(RECOVER)).toHaveLength(1)
  await stop()
  expect(itemsOf()).toEqual([
    ['a', 'running'],
    ['b', 'queued'],
  ])
  cloud.clearFaults()
  const sync = restart()
  await sync.flushOnce()
  await expect.poll(bulk).toMatchObject({ total: 2, done: 2, running: null })

  cloud.fail({ kind: 'hang', path: RECOVER, times: 1 })
  await enqueue(['c', 'd'])
  await expect.poll(() => rowOf('c')?.state).toBe('uploading')
  expect(await queue.bulkSyncControl('cancel')).toEqual({ ok: true, changed: 1 })
  await expect
    .poll(async () => {
      await sync.flushOnce()
      return bulk()
    })
    .toMatchObject({ done: 1, cancelled: 1, running: null })
  expect(rowOf('d')).toMatchObject({ sync_scope: 'local', state: 'synced' })
  expect(await listCloud()).toHaveLength(3)
})

test('what the person does to a recording meanwhile ends its turn, and the next one has its own', async () => {
  const { db, keep, queue, enqueue, bulk, itemsOf, rowOf } = await setUp()
  const ids = ['stopped', 'private', 'failed']
  // The first two wait for their summaries.
  for (const id of ids) keep(id, { initial_state: id === 'failed' ? 'pending' : 'enriching' })
  updateRows(db, 'offline_pending_sync', { state: 'failed', error_text: 'HTTP_413' }, "client_staging_id = 'failed'")
  await enqueue(ids)
  await expect.poll(() => rowOf('stopped')?.sync_scope).toBe('text')
  const [stopped, made] = [asStagingId('stopped'), asStagingId('private')]
  expect(await queue.trashLocalRow(stopped)).toMatchObject({ code: 'SYNCING' })
  expect(await queue.stopCloudSync(stopped)).toEqual({ ok: true, scopeFlipsCleared: 0 })
  await expect.poll(() => rowOf('private')?.sync_scope).toBe('text')
  await queue.deleteLocalRow(made)
  await expect.poll(bulk).toMatchObject({ total: 2, done: 1, skipped: 1 })
  expect(itemsOf()).toEqual([
    ['stopped', 'skipped'],
    ['failed', 'done'],
  ])
  expect(rowOf('stopped')).toMatchObject({ sync_scope: 'local' })
})

test('recordings whose sync was given up are sent again together', async () => {
  const { keep, cloud, queue, enqueue, bulk, rowOf, sync, listCloud } = await setUp()
  const recover = cloud.fail({ kind: 'status', status: 503, path: RECOVER })
  for (const id of ['a', 'b']) keep(id, { sync_scope: 'text' })
  await sync.flushOnce()
  expect([rowOf('a')?.state, rowOf('b')?.state]).toEqual(['failed', 'failed'])
  recover()
  expect(await enqueue(['a', 'b'], 'audio')).toMatchObject({ queued: 2, alreadyInCloud: 0 })
  await expect.poll(bulk).toMatchObject({ done: 2, failed: 0 })
  expect(await listCloud()).toEqual([
    ['a', 'audio'],
    ['b', 'audio'],
  ])

  cloud.fail({ kind: 'status', status: 413, path: RECOVER, times: 1 })
  keep('c', { sync_scope: 'audio' })
  await sync.flushOnce()
  expect(await queue.listLocalOnly()).toMatchObject([{ client_staging_id: 'c', state: 'failed' }])
  expect(await queue.syncAllLocal()).toMatchObject({ attempted: 1, succeeded: 1 })
  expect(await listCloud()).toContainEqual(['c', 'audio'])
})

test('all that is kept here can be sent at the default level', async () => {
  const { db, keep, cloud, queue, listCloud } = await setUp()
  for (const id of ['a', 'b', 'c']) keep(id)
  keep('summary', { initial_state: 'enriching' })
  keep('binned')
  await queue.trashLocalRow(asStagingId('binned'))
  writeSetting(db, 'offline_default_sync_level', 'local')
  cloud.fail({ kind: 'status', status: 413, body: { code: 'TOO_LARGE', error: 'Too large' }, path: RECOVER, times: 1 })
  expect(await queue.syncAllLocal()).toEqual({
    ok: true,
    attempted: 3,
    succeeded: 2,
    failed: 1,
    failures: [{ clientStagingId: 'a', code: 'TOO_LARGE', error: 'TOO_LARGE: Too large' }],
  })
  expect(await listCloud()).toEqual([
    ['b', 'text'],
    ['c', 'text'],
  ])
  await cloud.stop()
  expect(await queue.syncAllLocal()).toMatchObject({ code: 'OFFLINE' })
})

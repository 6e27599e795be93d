import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import type { CloudSyncLevel } from '@bridge/namespaces/offline/cloud-requests'
import { setCloudLocation } from '@main/cloud/addresses'
import { updateRows } from '@main/database/rows'
import { writeSetting } from '@main/database/settings'
import { listBulkItems } from '@main/database/sync/bulk-cloud-sync'
import { getSyncRow, type NewSyncRow } from '@main/database/sync/pending-sync'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { setCurrentAccessToken, setCurrentUserId } from '@main/session'
import type { TranscriptsPage } from '@shared/cloud/transcripts'
import { asStagingId, asUserId } from '@shared/ids'
import { startTestCloud } from '@test/fixtures/cloud'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test, vi } from 'vitest'
import { OfflineSyncService } from '../recordings/service'
import { startTransfers } from '../transfers/start'
import { startBulkSync } from './start'

vi.setConfig({ testTimeout: 60_000 })

const RECOVER = '/recover-offline'

async function setUp() {
  const { db, desktop, recordings, userDataDir } = setUpStoredData()
  const cloud = await startTestCloud()
  const [ada, ben] = await cloud.createTwoAccounts()
  setCloudLocation(cloud.service.addresses)
  setCurrentUserId(ada.id)
  setCurrentAccessToken(cloud.signIn(ada).access_token)

  function start() {
    const sync = new OfflineSyncService({ recordings, backoffMs: [0], timeoutMs: 5000 })
    const services = [sync, startTransfers({ recordings, sync }), startBulkSync({ sync })]
    for (const service of services) onTestFinished(() => service.stop?.())
    return {
      sync,
      async stop() {
        for (const service of services.reverse()) await service.stop?.()
      },
    }
  }
  return {
    db,
    ada,
    ben,
    cloud,
    start,
    running: start(),
    queue: desktop.offline.queue,
    snapshot: () => desktop.offline.sync.getQueueState(),
    bulk: async () => (await desktop.offline.sync.getQueueState()).bulk,
    rowOf: (id: string) => getSyncRow(db, `row-${id}`),
    itemsOf: () => listBulkItems(db, asUserId(ada.id)).map((item) => [item.client_staging_id, item.state]),
    enqueue: (ids: string[], level: CloudSyncLevel = 'text') =>
      desktop.offline.queue.bulkSyncEnqueue({ items: ids.map((id) => ({ clientStagingId: asStagingId(id) })), level }),
    /** Kept on this computer. */
    add(id: string, row: Partial<NewSyncRow> = {}, owner = ada) {
      const { audioPath } = addLocalRecording(
        db,
        userDataDir,
        owner.id,
        { clientStagingId: id, title: id },
        {
          sync_scope: 'local',
          source_filename: id,
          ...row,
        },
      )
      writeFileSync(audioPath, randomBytes(1000))
      emitLocalRecordingsChanged()
    },
    async listCloud() {
      const { transcripts } = (await cloud.call<TranscriptsPage>(ada, 'GET', '/transcripts')).body
      return transcripts.map(({ fileName, syncScope }) => [fileName, syncScope]).sort()
    },
  }
}

test('a run takes what is kept here, one by one, and can be paused, cancelled and repeated', async () => {
  const { add, ben, cloud, queue, enqueue, bulk, itemsOf, rowOf, listCloud } = await setUp()
  for (const id of ['a', 'b', 'c', 'd']) add(id)
  add('bound', { sync_scope: 'text' })
  add('theirs', {}, ben)
  cloud.fail({ kind: 'hang', path: RECOVER, times: 1 })
  const answer = cloud.fail({ kind: 'hang', path: '/storage/' })
  const receipt = await enqueue(['a', 'b', 'bound', 'theirs', 'nowhere', 'a'], 'audio')
  expect(receipt).toEqual({ ok: true, queued: 2, alreadyQueued: 0, alreadyInCloud: 1, notFound: 2 })
  await expect.poll(() => cloud.requestsTo('/storage/').length).toBeGreaterThan(0)
  expect(await bulk()).toMatchObject({ total: 2, waiting: 1, paused: false, running: { name: 'a' } })
  expect(rowOf('b')).toMatchObject({ sync_scope: 'local', state: 'synced' })

  expect(await queue.bulkSyncControl('pause')).toEqual({ ok: true, changed: 1 })
  expect(await enqueue(['b', 'c', 'd'])).toMatchObject({ queued: 2, alreadyQueued: 1 })
  cloud.clearFaults()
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
  const { add, cloud, queue, running, start, enqueue, bulk, itemsOf, rowOf, listCloud } = await setUp()
  for (const id of ['a', 'b', 'c', 'd']) add(id)
  cloud.fail({ kind: 'hang', path: RECOVER, afterWork: true })
  await enqueue(['a', 'b'])
  await expect.poll(() => cloud.requestsTo(RECOVER)).toHaveLength(1)
  await running.stop()
  expect(itemsOf()).toEqual([
    ['a', 'running'],
    ['b', 'queued'],
  ])
  cloud.clearFaults()
  const restarted = start()
  await restarted.sync.flushOnce()
  await expect.poll(bulk).toMatchObject({ total: 2, done: 2, running: null })

  cloud.fail({ kind: 'hang', path: RECOVER, times: 1 })
  await enqueue(['c', 'd'])
  await expect.poll(() => rowOf('c')?.state).toBe('uploading')
  expect(await queue.bulkSyncControl('cancel')).toEqual({ ok: true, changed: 1 })
  await expect
    .poll(
      async () => {
        await restarted.sync.flushOnce()
        return bulk()
      },
      { timeout: 20_000 },
    )
    .toMatchObject({ done: 1, cancelled: 1, running: null })
  expect(rowOf('d')).toMatchObject({ sync_scope: 'local', state: 'synced' })
  expect(await listCloud()).toHaveLength(3)
})

test('what the person does to a recording meanwhile ends its turn', async () => {
  const { db, add, running, queue, enqueue, rowOf } = await setUp()
  for (const id of ['trashed', 'stopped', 'deleted', 'failed', 'last']) add(id)
  updateRows(
    db,
    'offline_pending_sync',
    { state: 'failed', error_text: 'HTTP_413: Too large' },
    "client_staging_id = 'failed'",
  )
  await running.sync.stop()
  await enqueue(['trashed', 'stopped', 'deleted', 'failed', 'last'])
  await expect.poll(() => rowOf('trashed')?.sync_scope).toBe('text')
  expect(await queue.trashLocalRow(asStagingId('trashed'))).toMatchObject({ code: 'SYNCING' })
  expect(await queue.stopCloudSync(asStagingId('trashed'))).toEqual({ ok: true, scopeFlipsCleared: 0 })
  await expect.poll(() => rowOf('stopped')?.sync_scope).toBe('text')
  expect(await queue.deleteLocalRow(asStagingId('stopped'))).toMatchObject({ ok: true })
  await queue.trashLocalRow(asStagingId('deleted'))
  await expect.poll(() => rowOf('failed')).toMatchObject({ state: 'pending', sync_scope: 'text', error_text: null })
})

test('all that is kept here can be sent at the default level', async () => {
  const { db, add, cloud, queue, listCloud } = await setUp()
  for (const id of ['a', 'b', 'c']) add(id)
  add('summary', { initial_state: 'enriching' })
  add('binned')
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

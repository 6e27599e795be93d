import { offlineSync } from '@bridge/namespaces/offline/sync'
import { execute } from '@main/database/statements'
import { markLocalRowTrashed } from '@main/database/sync/pending-sync'
import { markFailed } from '@main/database/sync/pending-sync-states'
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { ADA, BEN } from '@test/fixtures/database'
import { addSyncRow } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'
import { computeSyncQueueSnapshot } from './queue-snapshot'

test('a failure goes before work, work before rest, and every window hears of another user', async () => {
  const { db, desktop, page } = setUpStoredData()
  for (const id of ['a', 'b', 'trashed']) addSyncRow(db, ADA, id)
  addSyncRow(db, ADA, 'kept', { sync_scope: 'local' })
  markLocalRowTrashed(db, ADA, asStagingId('trashed'))
  expect(await desktop.offline.sync.getQueueState()).toMatchObject({
    status: 'waiting',
    displayCount: 3,
    lastFailedAtMs: null,
  })
  expect(computeSyncQueueSnapshot(db, ADA, true).status).toBe('syncing')

  markFailed(db, 'row-kept', 'disk full')
  expect(await desktop.offline.sync.getQueueState()).toMatchObject({
    status: 'failed',
    displayCount: 1,
    activeCount: 2,
    localOnlyFailedCount: 1,
    lastFailedAtMs: expect.any(Number),
  })

  page.pushes.length = 0
  setCurrentUserId(BEN)
  expect(page.pushed(offlineSync.onQueueStateChange.channel).at(-1)).toMatchObject([
    { status: 'idle', displayCount: 0 },
  ])
})

test("a job's outcome is known only to the owner of its recording", async () => {
  const { db, desktop } = setUpStoredData()
  const { getJobOutcome } = desktop.offline.sync
  addSyncRow(db, ADA, 'a')
  markFailed(db, 'row-a', 'HTTP_413: too large')
  const sql = `
    INSERT INTO offline_transcribe_queue (job_id, user_id, audio_path, status, enqueued_at, source_panel, client_staging_id)
    VALUES ('job', ?, '', 'completed', 1, 'upload', 'a')`
  execute(db, sql, ADA)
  expect(await getJobOutcome('job')).toMatchObject({ known: true, state: 'failed', errorText: 'HTTP_413: too large' })
  expect(await getJobOutcome('%')).toEqual({ known: false })
  setCurrentUserId(BEN)
  expect(await getJobOutcome('job')).toEqual({ known: false })
})

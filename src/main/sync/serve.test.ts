import { offlineSync } from '@bridge/namespaces/offline/sync'
import { writeSetting } from '@main/database/settings'
import { execute } from '@main/database/statements'
import { getSyncRowByStagingId, markLocalRowTrashed } from '@main/database/sync/pending-sync'
import { markFailed, markUploading } from '@main/database/sync/pending-sync-states'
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
    displayCount: 2,
    lastFailedAtMs: null,
  })
  expect(await desktop.offline.sync.getState()).toMatchObject({ pendingCount: 2 })
  expect(computeSyncQueueSnapshot(db, ADA, true)).toMatchObject({ status: 'waiting', displayCount: 2 })
  markUploading(db, 'row-a')
  expect(computeSyncQueueSnapshot(db, ADA, true)).toMatchObject({ status: 'syncing', displayCount: 1 })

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
  await expect
    .poll(() => page.pushed(offlineSync.onQueueStateChange.channel).at(-1))
    .toMatchObject([{ status: 'idle', displayCount: 0 }])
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
  const failed = { known: true, state: 'failed', errorText: 'HTTP_413: too large' }
  expect(await getJobOutcome('job')).toMatchObject({ ...failed, isTrashed: false })
  markLocalRowTrashed(db, ADA, asStagingId('a'))
  expect(await getJobOutcome('job')).toMatchObject({ ...failed, isTrashed: true })
  expect(await getJobOutcome('%')).toEqual({ known: false })
  setCurrentUserId(BEN)
  expect(await getJobOutcome('job')).toEqual({ known: false })
})

test('only its owner is asked about a recording that the default kept here, and only they can raise its level', async () => {
  const { db, desktop, page, recordings } = setUpStoredData()
  writeSetting(db, 'offline_default_sync_level', 'local')
  writeSetting(db, 'local_keep_ask_pending', 'true')
  const [mine, theirs] = [asStagingId('mine'), asStagingId('theirs')]
  const finished = { stagingJsonPath: '', durationSeconds: 1, language: 'en', sttModelId: 'whisper-small' }
  recordings.ledger.recordLocalTranscription({ ...finished, userId: ADA, clientStagingId: mine })
  recordings.ledger.recordLocalTranscription({ ...finished, userId: BEN, clientStagingId: theirs })
  expect(page.pushed(offlineSync.onKeepTextQuestion.channel)).toEqual([[{ clientStagingId: mine }]])

  const flip = { resourceType: 'transcript', resourceId: 'r', fromScope: 'local', toScope: 'text' } as const
  execute(db, "UPDATE offline_pending_sync SET state = 'synced'")
  expect(await desktop.syncScope.flip({ ...flip, localStagingId: theirs })).toMatchObject({ code: 'NOT_FOUND' })
  expect(await desktop.syncScope.flip({ ...flip, localStagingId: mine })).toMatchObject({ localFlipped: true })
  expect(getSyncRowByStagingId(db, ADA, mine)).toMatchObject({ sync_scope: 'text', state: 'pending' })

  execute(db, "UPDATE offline_pending_sync SET server_transcript_id = 'copy'")
  await desktop.syncScope.flip({ ...flip, toScope: 'local', localStagingId: mine })
  expect(await desktop.syncScope.listPending()).toMatchObject({ rows: [{ resourceId: 'copy', toScope: 'local' }] })
})

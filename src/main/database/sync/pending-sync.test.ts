/*
 * Checks the sync rows of recordings, the notes that can outlive them and the tray's count of
 * given-up jobs against a database made anew in each test that needs one. A fixture adds a row,
 * the exported writers move it between states, and the row or a listing is read back to see what
 * changed. Many writers are called twice in a row, where the second call has to return false
 * because the first has already left the state it starts from. The order of calls within a test
 * therefore matters.
 */
import { asStagingId } from '@shared/ids'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { addSyncRow } from '@test/fixtures/local-recording'
import { expect, test } from 'vitest'
import { saveMeetingNotes } from '../meetings/meeting-notes'
import { getMeetingSession } from '../meetings/meeting-sessions'
import { type Db, execute } from '../statements'
import { countTrayDotPermanentFailuresForUser } from './cloud-sync-queue'
import * as rows from './pending-sync'
import * as levels from './pending-sync-levels'
import * as states from './pending-sync-states'

const STAGING_ID = asStagingId('a')

const rowOf = (db: Db) => rows.getSyncRowByStagingId(db, ADA, STAGING_ID)

test('a second creation only adds the media path that was missing', () => {
  const db = memoryDatabase()
  expect(addSyncRow(db, ADA, 'a', { sync_scope: 'local' })).toBe(true)
  // The staging id is already taken, so the insert does nothing, and the backfill matches on the
  // user too: `/his.wav` never reaches Ada's row.
  expect(addSyncRow(db, BEN, 'a', { id: 'his', staging_audio_path: '/his.wav' })).toBe(false)
  // The first path fills the empty column. The second finds it filled, fails the
  // `staging_audio_path IS NULL` guard and is dropped.
  for (const path of ['/first.wav', '/second.wav']) addSyncRow(db, ADA, 'a', { id: path, staging_audio_path: path })
  expect(rowOf(db)).toMatchObject({
    id: 'row-a',
    staging_audio_path: '/first.wav',
    sync_scope: 'local',
    cloud_sync_opted_out: 1,
  })
})

test('on the way up each writer starts only from its own states, and being offline costs no retry', () => {
  const db = memoryDatabase()
  addSyncRow(db, ADA, 'a', { initial_state: 'enriching' })
  expect(states.markUploading(db, 'row-a')).toBe(false)
  expect([1, 2].map(() => states.markReadyForSync(db, ADA, STAGING_ID))).toEqual([true, false])
  expect([1, 2].map(() => states.markUploading(db, 'row-a'))).toEqual([true, false])
  // A running upload can't be parked; the refusal reports the state that stood in the way.
  expect(states.parkRowForRetranscribe(db, ADA, STAGING_ID)).toEqual({ parked: false, previousState: 'uploading' })
  expect([1, 2].map(() => states.resetOrphanedUploadingRowToPending(db, 'row-a'))).toEqual([true, false])
  states.markPendingRetry(db, 'row-a', 'HTTP_500: down')
  states.markNetworkUnreachableRetry(db, 'row-a', 'fetch failed')
  expect(rowOf(db)).toMatchObject({ state: 'pending', retry_count: 2, error_text: 'NETWORK_UNREACHABLE: fetch failed' })

  states.markFailed(db, 'row-a', 'given up')
  // A failed row stays in the library as long as it has no `server_transcript_id`, since this
  // computer then holds the copy to show.
  expect(rows.listLocalAndPendingSync(db, ADA)).toHaveLength(1)
  expect([1, 2].map(() => states.resetNetworkFailedRowToPending(db, 'row-a'))).toEqual([true, false])
  states.markSynced(db, 'row-a', 't', 'media')
  states.markMediaUploadPending(db, 'row-a')
  states.markRedriveRetry(db, 'row-a', 'slow')
  // The count had reached 2 before the sync and is 1 here, so the redrive is counted afresh.
  expect(rows.listMediaUploadPending(db, ADA)).toMatchObject([{ server_transcript_id: 't', retry_count: 1 }])
  // The account has its words, maybe in its Trash.
  states.markFailed(db, 'row-a', 'the sound is too large')
  // With `t` set, the failed row meets neither branch of the listing's condition.
  expect(rows.listLocalAndPendingSync(db, ADA)).toEqual([])
})

test.each<[string, (db: Db) => unknown, boolean]>([
  ['nothing', () => {}, true],
  ['a running upload', (db) => states.markUploading(db, 'row-a'), false],
  ['uploaded audio', (db) => states.persistAudioMediaId(db, 'row-a', 'media'), false],
  [
    'a failure, for another try',
    (db) => {
      // Binding the row for another try must not hide that an earlier attempt may have got
      // through.
      states.markFailed(db, 'row-a', 'refused')
      levels.bindForCloud(db, ADA, STAGING_ID)
    },
    false,
  ],
  [
    'a failure, kept here and sent again',
    (db) => {
      states.markFailed(db, 'row-a', 'refused')
      levels.setSyncScope(db, ADA, STAGING_ID, 'local')
      states.settleKeptRow(db, 'row-a')
      levels.bindForCloud(db, ADA, STAGING_ID)
    },
    false,
  ],
  ['an attempt without a network', (db) => states.markNetworkUnreachableRetry(db, 'row-a', 'offline'), false],
])('whether a sync can be stopped after %s', (_, happen, isStopped) => {
  const db = memoryDatabase()
  addSyncRow(db, ADA, 'a')
  happen(db)
  expect(levels.stopUnsentCloudSync(db, ADA, STAGING_ID)).toBe(isStopped)
  // A refused stop must leave both columns as they were, scope `text` with opt-out 0; a granted
  // one changes them together to `local` and 1.
  expect(rowOf(db)).toMatchObject({ sync_scope: isStopped ? 'local' : 'text', cloud_sync_opted_out: Number(isStopped) })
})

test('a recording kept here goes to the cloud, or the Trash, only for its owner', () => {
  const db = memoryDatabase()
  addSyncRow(db, ADA, 'a', { sync_scope: 'local' })
  // Settled without any cloud ids, the row meets the state guard of `setTrimmedDuration`, so below
  // only the user id keeps Ben out.
  states.markSynced(db, 'row-a', null, null)
  const before = rowOf(db)
  levels.setSyncScope(db, BEN, STAGING_ID, 'everything')
  levels.markOptInToCloudSync(db, BEN, STAGING_ID)
  levels.reopenKeptLocalRowForCloudSync(db, BEN, STAGING_ID)
  rows.setTrimmedDuration(db, BEN, STAGING_ID, 1)
  expect([BEN, ADA, ADA].map((userId) => rows.markLocalRowTrashed(db, userId, STAGING_ID))).toEqual([
    false,
    true,
    false,
  ])
  rows.clearLocalRowTrashed(db, ADA, STAGING_ID)
  // Compares the whole row, `updated_at` included, which holds because moving to the Trash and
  // back leaves that column alone.
  expect([rowOf(db), rows.listAllForUser(db, BEN)]).toEqual([before, []])

  // Even with `local` passed in, the reopened row comes out as `text`, pending and no longer opted
  // out.
  expect(levels.reopenKeptLocalRowForCloudSync(db, ADA, STAGING_ID, 'local')).toBe(true)
  expect(rows.listPending(db, ADA)).toMatchObject([{ sync_scope: 'text', cloud_sync_opted_out: 0 }])
})

test.each([
  { notes: { rawContent: ' \n' }, stays: false },
  { notes: { rawContent: 'typed' }, stays: true },
  { notes: { rawContent: '', enhancedContent: 'write-up' }, stays: true },
])('with the notes $notes the meeting outlives its sync row: $stays', ({ notes, stays }) => {
  const db = memoryDatabase()
  addSyncRow(db, ADA, 'a')
  saveMeetingNotes(db, 'local-staging:a', notes)
  rows.deleteSyncRow(db, 'row-a')
  expect([rowOf(db), getMeetingSession(db, 'local-staging:a') !== null]).toEqual([null, stays])
})

test("the tray counts the user's given-up jobs, except those that only kept something private", () => {
  const db = memoryDatabase()
  // The first three count, a damaged payload among them. The flip to `private`, the job that is
  // merely `failed` and Ben's job don't, which gives 3.
  const jobs = [
    [ADA, 'local_transcript_create', 'permanent_failure', '{}'],
    [ADA, 'scope_flip', 'permanent_failure', '{"toScope":"text"}'],
    [ADA, 'scope_flip', 'permanent_failure', 'damaged'],
    [ADA, 'scope_flip', 'permanent_failure', '{"toScope":"private"}'],
    [ADA, 'scope_flip', 'failed', '{}'],
    [BEN, 'scope_flip', 'permanent_failure', '{}'],
  ]
  const sql = `
    INSERT INTO cloud_sync_queue (id, user_id, type, state, payload_json, created_at, updated_at)
    VALUES (random(), ?, ?, ?, ?, 1, 1)`
  for (const job of jobs) execute(db, sql, job)
  expect(countTrayDotPermanentFailuresForUser(db, ADA)).toBe(3)
})

test.each([
  ['NETWORK_UNREACHABLE: anything', true],
  ['RETRY_BUDGET_EXHAUSTED after 5 attempts: getaddrinfo ENOTFOUND', true],
  ['media upload failed (transcript will still sync): fetch failed', true],
  ['RETRY_BUDGET_EXHAUSTED after 5 attempts: UPSTREAM_DOWN: Service Unavailable', false],
  ['HTTP_403: not from this network', false],
  [null, false],
])('%j means that the network was down: %s', (text, expected) => {
  expect(states.isNetworkFailureErrorText(text)).toBe(expected)
})

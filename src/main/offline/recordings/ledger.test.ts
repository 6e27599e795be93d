/*
 * Runs LocalRecordingLedger against an in-memory database and checks the sync row that a finished
 * transcription leaves behind. The first test covers a new row, whose level comes from the
 * opt-out, then the recording's own choice, then the stored default. The second covers repeated
 * runs, which find the row by user and staging id and can only narrow its level.
 */
import { writeSetting } from '@main/database/settings'
import { listAllForUser } from '@main/database/sync/pending-sync'
import { setSyncScope } from '@main/database/sync/pending-sync-levels'
import { asStagingId } from '@shared/ids'
import { ADA, memoryDatabase } from '@test/fixtures/database'
import { expect, test } from 'vitest'
import { type FinishedTranscription, LocalRecordingLedger } from './ledger'

const FINISHED: FinishedTranscription = {
  userId: ADA,
  clientStagingId: asStagingId('a'),
  stagingJsonPath: '/staging/a.json',
  durationSeconds: 60,
  language: '',
  sttModelId: 'whisper-small',
  surface: 'a surface of a later version',
}

// 'all of it' is no known level and ends as 'text', while 'private' is read as 'local'. The
// question is asked only when the default led to 'local'. In the last case the opt-out did, and it
// also beats the chosen 'audio'.
test.each([
  { setting: 'audio', input: {}, level: 'audio', asks: false },
  { setting: 'all of it', input: {}, level: 'text', asks: false },
  { setting: 'private', input: {}, level: 'local', asks: true },
  { setting: 'local', input: { syncLevel: 'everything' }, level: 'everything', asks: false },
  { setting: 'text', input: { syncLevel: 'audio', cloudSyncOptedOut: true }, level: 'local', asks: false },
] as const)('with the default $setting and $input a recording gets $level', ({ setting, input, level, asks }) => {
  const db = memoryDatabase()
  writeSetting(db, 'offline_default_sync_level', setting as never)
  // Without this setting the ledger returns before it emits, and the 'private' case could not ask.
  writeSetting(db, 'local_keep_ask_pending', 'true')
  const ledger = new LocalRecordingLedger(() => db)
  let hasAsked = false
  ledger.on('ask-about-keeping-text', () => {
    hasAsked = true
  })
  expect(ledger.recordLocalTranscription({ ...FINISHED, ...input })).toBe(true)
  expect(listAllForUser(db, ADA)).toMatchObject([
    { sync_scope: level, cloud_sync_opted_out: Number(level === 'local'), language: 'en', surface: null },
  ])
  expect(hasAsked).toBe(asks)
})

test('a second run over the same audio can lower the level, never raise it', () => {
  const db = memoryDatabase()
  const ledger = new LocalRecordingLedger(() => db)
  ledger.recordLocalTranscription(FINISHED)
  // False because the row exists. It got 'text' by default, and 'everything' is no narrowing of
  // that.
  expect(ledger.recordLocalTranscription({ ...FINISHED, syncLevel: 'everything' })).toBe(false)
  expect(listAllForUser(db, ADA)).toMatchObject([{ sync_scope: 'text' }])
  // Nor does a run without a choice take back what the person has chosen since.
  setSyncScope(db, ADA, FINISHED.clientStagingId, 'audio')
  ledger.recordLocalTranscription(FINISHED)
  expect(listAllForUser(db, ADA)).toMatchObject([{ sync_scope: 'audio' }])
  ledger.recordLocalTranscription({ ...FINISHED, cloudSyncOptedOut: true })
  expect(listAllForUser(db, ADA)).toMatchObject([{ sync_scope: 'local', cloud_sync_opted_out: 1 }])
})

import { updateRows } from '@main/database/rows'
import { getSyncRow } from '@main/database/sync/pending-sync'
import { markFailed, markUploading } from '@main/database/sync/pending-sync-states'
import { DAY } from '@shared/time/durations'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { addSyncRow } from '@test/fixtures/local-recording'
import { expect, test } from 'vitest'
import { chaptersForCloud, translationTurns } from './extras'
import { sweepNetworkFailedSyncRows, sweepStuckUploadingRows } from './reconciler'
import { planSpeakerNamePush } from './speaker-names'

test('a name that the copy in the cloud has is never replaced', () => {
  const cloud = [
    { id: 'b', label: 'B', displayName: 'Speaker B' },
    { id: 'c', label: 'Speaker C', displayName: 'Carla' },
    { id: 'd-old', label: 'D', displayName: null },
    { id: 'd', label: 'Speaker D', displayName: 'Dora' },
  ]
  expect(planSpeakerNamePush({ A: 'Ada', B: 'Ben', C: 'Carl', D: 'Dan' }, cloud)).toEqual({
    create: [{ label: 'A', name: 'Ada' }],
    rename: [{ id: 'b', label: 'B', name: 'Ben' }],
    keptServerName: ['C', 'D'],
  })
})

test('chapters are cut to what the cloud takes, and a translation that lacks lines stays here', () => {
  const long = { start: -1, end: 5, headline: ` ${'x'.repeat(600)} `, summary: 'y'.repeat(6000) }
  const [chapter, ...others] = chaptersForCloud([{ start: 0, end: 1, headline: ' ' }, long])
  expect([chapter?.start, chapter?.headline.length, chapter?.summary.length, others]).toEqual([0, 500, 5000, []])

  const lines = [{ start: 0, end: Number.NaN, text: 'Hello.' }]
  const translatedSegments = [{ text: 'Hallo.', speaker: 'A', end: 2 }]
  expect(translationTurns({ translatedSegments }, lines)).toEqual([
    { i: 0, speaker: 'A', start: 0, end: 2, source: 'Hello.', text: 'Hallo.' },
  ])
  expect(translationTurns({ translatedSegments }, [...lines, ...lines])).toBeNull()
})

test('an upload that every run cuts off fails in the end, and a failure of the network alone does not last', () => {
  const db = memoryDatabase()
  for (const id of ['cut', 'always-cut', 'new']) addSyncRow(db, ADA, id)
  addSyncRow(db, BEN, 'theirs')
  for (const id of ['cut', 'always-cut', 'new', 'theirs']) markUploading(db, `row-${id}`)
  updateRows(db, 'offline_pending_sync', { updated_at: 1 }, "client_staging_id <> 'new'")
  // The clock was set back since.
  updateRows(db, 'offline_pending_sync', { updated_at: Date.now() + DAY }, "client_staging_id = 'cut'")
  updateRows(db, 'offline_pending_sync', { updated_at: 1, retry_count: 5 }, "client_staging_id = 'always-cut'")
  expect(sweepStuckUploadingRows(db, ADA)).toEqual({ inspected: 2, reset: 1, failed: 1 })
  const stateOf = (id: string) => getSyncRow(db, `row-${id}`)?.state
  expect(['cut', 'always-cut', 'new', 'theirs'].map(stateOf)).toEqual(['pending', 'failed', 'uploading', 'uploading'])

  markFailed(db, 'row-cut', 'RETRY_BUDGET_EXHAUSTED after 5 attempts: fetch failed')
  expect(sweepNetworkFailedSyncRows(db, ADA)).toBe(1)
  expect(['cut', 'always-cut'].map(stateOf)).toEqual(['pending', 'failed'])
})

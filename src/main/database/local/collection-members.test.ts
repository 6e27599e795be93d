/*
 * Runs the membership functions against an in-memory database and checks both their returned row
 * counts and what the listings show afterwards. The first test carries one database through
 * filing, leaving, refiling and undoing, so each expectation depends on the calls before it. The
 * second gives explicit filing times, so that the cut-off does not depend on the clock.
 */
import { asStagingId } from '@shared/ids'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { addSyncRow } from '@test/fixtures/local-recording'
import { expect, test } from 'vitest'
import { markLocalRowTrashed } from '../sync/pending-sync'
import { upsertLocalAudioPath } from './audio-paths'
import {
  addLocalCollectionMembers,
  listFormerCollections,
  listLocalCollectionMembers,
  reconcileLocalCollectionMembers,
  removeLocalCollectionMembers,
} from './collection-members'

const ids = (...texts: string[]) => texts.map(asStagingId)

test("a recording is filed once, and listed with what the user's own rows say of it", () => {
  const db = memoryDatabase()
  addSyncRow(db, ADA, 'kept', { sync_scope: 'local' })
  addSyncRow(db, BEN, 'his')
  markLocalRowTrashed(db, ADA, asStagingId('kept'))
  upsertLocalAudioPath(db, ADA, 'transcript', '/staging/synced.wav')
  // Six ids give three rows: the blank one and the one of 500 characters are filtered out, and the
  // repeated 'kept' meets a membership that is still active.
  expect(addLocalCollectionMembers(db, ADA, 'c', ids('his', 'kept', 'kept', ' ', 'x'.repeat(500), 'synced'))).toBe(3)
  expect(addLocalCollectionMembers(db, ADA, '', ids('kept'))).toBe(0)
  expect(listLocalCollectionMembers(db, ADA)).toMatchObject([
    { client_staging_id: 'his', sync_state: null, kept_on_device: 0, server_transcript_id: null },
    { client_staging_id: 'kept', sync_state: 'pending', kept_on_device: 1, in_trash: 1 },
    { client_staging_id: 'synced', sync_state: null, server_transcript_id: 'transcript', in_trash: 0 },
  ])
  expect(removeLocalCollectionMembers(db, BEN, 'c', ids('kept'))).toBe(0)
  const kept = asStagingId('kept')
  for (const changed of [1, 0]) expect(removeLocalCollectionMembers(db, ADA, 'c', ids('kept', 'unknown'))).toBe(changed)
  expect(listLocalCollectionMembers(db, ADA).map((row) => row.client_staging_id)).toEqual(['his', 'synced'])
  expect(listFormerCollections(db, ADA, kept)).toEqual(['c'])
  // The removed row is still there and blocks this call; the plain call below clears its removal
  // mark and counts 1, then 0.
  expect(addLocalCollectionMembers(db, ADA, 'c', [kept], { unlessLeft: true })).toBe(0)
  for (const changed of [1, 0]) expect(addLocalCollectionMembers(db, ADA, 'c', [kept])).toBe(changed)
  expect(removeLocalCollectionMembers(db, ADA, 'c', [kept], true), 'by an Undo').toBe(1)
  expect(listFormerCollections(db, ADA, kept)).toEqual([])
  // The account has filed it, and the person may take it out there.
  const synced = asStagingId('synced')
  // With no pending-sync row for it, the membership is deleted outright and leaves no former
  // collection.
  expect(removeLocalCollectionMembers(db, ADA, 'c', [synced])).toBe(1)
  expect(listFormerCollections(db, ADA, synced)).toEqual([])
})

test('memberships of a collection that is gone are removed, unless they are newer than the list', () => {
  const db = memoryDatabase()
  addLocalCollectionMembers(db, ADA, 'there', ids('a'), { now: 1 })
  addLocalCollectionMembers(db, ADA, 'gone', ids('a'), { now: 1 })
  addLocalCollectionMembers(db, ADA, 'new', ids('a'), { now: 9 })
  addLocalCollectionMembers(db, BEN, 'gone', ids('b'), { now: 1 })
  // Of Ada's rows, 'gone' at 1 is before 5 and unlisted, while 'new' at 9 survives unlisted.
  expect(reconcileLocalCollectionMembers(db, ADA, ['there'], 5)).toBe(1)
  expect(listLocalCollectionMembers(db, ADA).map((row) => row.project_id)).toEqual(['there', 'new'])
})

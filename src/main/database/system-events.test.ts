/*
 * Records one event each for two users and one for nobody, then checks which payloads a listing by
 * user and type gives back.
 */
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { expect, test } from 'vitest'
import { listSystemEventPayloads, recordSystemEvent } from './system-events'

test("a user finds their own events of a type and nobody's, never another user's", () => {
  const db = memoryDatabase()
  for (const userId of [ADA, BEN, null]) {
    recordSystemEvent(db, { eventType: 'pushed', source: 'test', severity: 'info', payload: { userId }, userId })
  }
  // The three rows may share a millisecond; rowid then keeps them in the order of insertion.
  expect(listSystemEventPayloads(db, ADA, 'pushed')).toEqual([{ userId: ADA }, { userId: null }])
  expect(listSystemEventPayloads(db, ADA, 'other')).toEqual([])
})

/*
 * Checks when a recording counts as just finished, and that a claim needs the service's consent
 * twice: to the question and to the report that it is shown.
 */
import { MINUTE } from '@shared/time/durations'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { expect, test } from 'vitest'
import { claimCheckin, claimReviewRequest, newestCompletedRecently } from './feedback-checkin'

const NOW = Date.parse('2026-10-14T10:00:00Z')
/**
 * Minutes before `NOW`; a negative number lies in the future.
 */
const row = (created: number, updated: number, status = 'completed') => ({
  status,
  createdAt: new Date(NOW - created * MINUTE).toISOString(),
  updatedAt: new Date(NOW - updated * MINUTE).toISOString(),
})

// The pairs of 30 and 31 minutes, and of 4 and 6 ahead, hold the two limits in place.
test.each([
  { name: 'finished 10 minutes ago', rows: [row(20, 10)], isRecent: true },
  { name: 'finished 30 minutes ago', rows: [row(40, 30)], isRecent: true },
  { name: 'finished 31 minutes ago', rows: [row(40, 31)], isRecent: false },
  { name: 'still transcribing', rows: [row(10, 5), row(3, 3, 'transcribing')], isRecent: false },
  { name: 'none', rows: [], isRecent: false },
  { name: 'a clock 4 minutes ahead', rows: [row(1, -4)], isRecent: true },
  { name: 'a clock 6 minutes ahead', rows: [row(1, -6)], isRecent: false },
  { name: 'one without a date beside it', rows: [{ status: 'failed' }, row(20, 10)], isRecent: true },
])('the newest recording: $name', ({ rows, isRecent }) => {
  expect(newestCompletedRecently(rows, NOW)).toBe(isRecent)
})

test('only a clear yes of the service lets us ask', async () => {
  await storeSession()
  const cloud = fakeCloud()
  cloud.answer('GET /feedback/checkin/eligibility', json({ eligible: 'true' }), json({ eligible: true }))
  cloud.answer('POST /feedback/checkin/shown', json({ claimed: false }), json({ claimed: true, id: 'x' }))
  // The text 'true' is not the boolean, so nothing may be posted.
  expect(await claimCheckin()).toBe(false)
  expect(cloud.requestsOf('POST')).toEqual([])
  // Calls run in turn: the first claim is refused, the second granted. The review has no answer
  // set up, and that failure counts as no.
  expect([await claimCheckin(), await claimCheckin(), await claimReviewRequest()]).toEqual([false, true, false])
})

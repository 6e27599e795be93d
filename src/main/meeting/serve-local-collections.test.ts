/*
 * Runs the collection calls on stored data and checks that a listing clears memberships only for
 * the user it was made for.
 */
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { ADA, BEN } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'

test("a late list of another user's collections removes nothing", async () => {
  const { desktop } = setUpStoredData()
  const { localCollections } = desktop
  await localCollections.add('c', [asStagingId('a')])
  // One millisecond ahead of the clock, so the listing is later than the membership just added.
  const listedAt = Date.now() + 1
  expect(await localCollections.reconcile([], { userId: BEN, listedAt })).toMatchObject({ code: 'USER_CHANGED' })
  expect(await localCollections.reconcile([], null as never)).toMatchObject({ code: 'BAD_REQUEST' })
  expect(await localCollections.list()).toMatchObject({ ok: true, rows: [{ project_id: 'c' }] })
  expect(await localCollections.reconcile([], { userId: ADA, listedAt })).toEqual({ ok: true, changed: 1 })
  // The reconcile above already took the only member, so this removal succeeds with nothing
  // changed.
  expect(await localCollections.remove('c', [asStagingId('a')])).toEqual({ ok: true, changed: 0 })
  setCurrentUserId(null)
  expect(await localCollections.list()).toMatchObject({ ok: false, code: 'NO_USER' })
})

/*
 * Runs both answers to the rating card with the service and the Store failing, and checks that
 * neither call throws.
 */
import { fakeCloud, storeSession, unreachable } from '@test/pages/fake-cloud'
import { expect, onTestFinished, test, vi } from 'vitest'
import { dismissStoreRating, rateInStore } from './store-review'

test('both answers are reported, only one opens the Store, and no failure reaches the card', async () => {
  const cloud = fakeCloud()
  cloud.answer('POST /feedback/review/outcome', unreachable)
  await storeSession()
  const open = vi.spyOn(window, 'open').mockImplementation(() => {
    throw new Error('no Store here')
  })
  // Restores `window.open` even when an expectation fails.
  onTestFinished(() => open.mockRestore())

  dismissStoreRating()
  rateInStore()
  expect(open.mock.calls).toEqual([[expect.stringMatching(/^ms-windows-store:\/\/review\/\?ProductId=/), '_blank']])
  // The reports are not awaited by the code, so the test waits for them.
  await expect.poll(() => cloud.requestsOf('POST /feedback')).toHaveLength(2)
  const reports = await Promise.all(cloud.requestsOf('POST /feedback').map((request) => request.json()))
  // Sorted, because the order of arrival does not matter.
  expect(reports.map(({ outcome }) => outcome).sort()).toEqual(['clicked', 'dismissed'])
})

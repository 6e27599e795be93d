/*
 * Opens the recorder route as a second window of a signed-in application, then checks which
 * resources that window loaded and that it carries no navigation.
 */
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

import { failOnPageErrors } from '../support/page-steps'

test('the small windows draw their own root and ask the cloud nothing', async () => {
  const { app, page, cloud } = await launchSignedIn({ controlled: true })
  failOnPageErrors(page)
  const recorder = await app.openWindow('/floating-recorder?look=paper')
  await recorder.getByText('Nothing is being recorded').waitFor()
  // The text is awaited first, so the list covers what the window had loaded by then.
  const requests = await recorder.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(requests.filter((address) => address.startsWith(cloud.url))).toEqual([])
  expect(await recorder.getByRole('navigation').count()).toBe(0)
})

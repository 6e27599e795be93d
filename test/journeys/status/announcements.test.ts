/*
 * Seeds a signed-in application's test cloud with two announcements and reads both away, the modal
 * one in its dialog and the other in the banner. The cloud must then have been told twice.
 */
import { seedAnnouncements } from '@test/fixtures/cloud/seeds/announcements'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

import { failOnPageErrors } from '../support/page-steps'

test('announcements show as a dialog or a banner, and stay read', async () => {
  const { page, cloud } = await launchSignedIn()
  failOnPageErrors(page)
  seedAnnouncements(cloud, [
    { title: 'A short break', category: 'maintenance', content: 'On **Sunday**.\n\nRecording goes on working.' },
    { title: 'New terms', display_mode: 'modal' },
  ])
  // The page was loaded before the cloud was seeded, so it is loaded again to meet the
  // announcements.
  await page.reload()
  await page.getByRole('dialog', { name: 'New terms' }).getByRole('button', { name: 'Got it' }).click()

  const banner = page.getByRole('region', { name: 'Announcements' })
  await banner.getByRole('button', { name: 'Show more' }).click()
  await banner.getByText('Recording goes on working.').waitFor()
  await banner.getByRole('button', { name: 'Dismiss A short break' }).click()
  await banner.waitFor({ state: 'detached' })
  // One POST for each announcement, polled because a request may arrive after the banner has gone.
  await expect.poll(() => cloud.requestsTo('/announcements/').filter(({ method }) => method === 'POST')).toHaveLength(2)
})

/*
 * Pushes made-up job, post-processing and update events into a controlled application, and checks
 * that the sidebar shows each. Clicking the queued job, the finished transcript or the recording
 * must lead to the page or tab it belongs to. The steps share one page, so each starts where the
 * last one ended.
 */
import { offlineHub } from '@bridge/namespaces/offline/hub'
import { postProcessing } from '@bridge/namespaces/post-processing'
import { update } from '@bridge/namespaces/update'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

import { expectAt, expectSelectedTab, failOnPageErrors } from '../support/page-steps'

test('the sidebar tells what runs in the background, and leads back to it', async () => {
  const { app, page, cloud, account } = await launchSignedIn({ controlled: true })
  failOnPageErrors(page)
  const transcriptId = String(seedTranscripts(cloud, account, [{}])[0]?.id)
  const sidebar = page.getByRole('navigation', { name: 'Main' })
  // Without this wait, the check for a detached label at the end could pass on a page that never
  // showed it.
  await page.locator('[data-online-status]', { hasText: 'Online' }).waitFor()

  const job = { jobId: 'j1', userId: account.id, sourcePanel: 'social', displayName: 'Old piers' } as const
  // Position 2 is what the sidebar words as "2 ahead".
  await app.control.push(offlineHub.onJobUpdate, { ...job, type: 'enqueued', position: 2 })
  await sidebar.getByRole('button', { name: 'Old piers Queued · 2 ahead' }).click()
  await expectAt(page, '/upload')
  await expectSelectedTab(page).toBe('Link')

  await app.control.push(postProcessing.onStatus, {
    queueItemId: 'q1',
    transcriptId,
    status: 'completed',
    progressPct: 100,
    errorMessage: null,
    targetLanguage: 'sv',
    displayName: null,
  })
  await sidebar.getByRole('button', { name: 'Done - View' }).click()
  await expectAt(page, `/transcripts/${transcriptId}`)

  // The recording state is set from inside the page through its own bridge, so nothing is really
  // recorded.
  await page.evaluate(() => desktopAPI.recording.setState({ kind: 'screen', sessionId: 's1' }))
  await sidebar.getByRole('button', { name: 'Recording the screen' }).click()
  await expectSelectedTab(page).toBe('Screen')
  await page.evaluate(() => desktopAPI.recording.setState({ kind: 'none' }))

  await app.control.push(update.onProgress, { percent: 55 })
  await sidebar.locator('[role=progressbar][aria-valuenow="55"]').waitFor()
  await app.control.push(update.onDownloaded, { version: '9.0.0', releaseDate: '' })
  await sidebar.getByRole('button', { name: 'Restart' }).waitFor()

  // Only the event is sent. The connection itself stays up.
  await page.evaluate(() => dispatchEvent(new Event('offline')))
  await page.locator('[data-online-status]').waitFor({ state: 'detached' })
})

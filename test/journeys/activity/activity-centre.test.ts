/** The activity centre and the toasts in the real application. The test plays the workers that are still to come. */
import { offlineHub } from '@bridge/namespaces/offline/hub'
import { offlineModels } from '@bridge/namespaces/offline/models'
import { offlineQueue } from '@bridge/namespaces/offline/queue'
import { recorder } from '@bridge/namespaces/recorder'
import { update } from '@bridge/namespaces/update'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn, signOut } from '../support/account-steps'
import { launchSignedIn } from '../support/launch-app'

const summaryLine = (page: Page) => page.locator('[data-activity-summary]')
/**
 * Hands back a poll, not a text: it reads the line again until the matcher fits or the time runs
 * out. Without `await` before the matcher, nothing is checked.
 */
const summary = (page: Page) => expect.poll(() => summaryLine(page).textContent())
/**
 * Matches by the beginning of the id, so 'recovery' or 'update' finds its row whatever follows. A
 * locator that matches two rows makes a click or a text read fail, so the beginning given must fit
 * one row.
 */
const row = (page: Page, id: string) => page.locator(`[data-activity^="${id}"] > div`)
const rowText = (page: Page, id: string) => expect.poll(() => row(page, id).textContent())
/**
 * `exact` demands the whole name, so a button whose longer name merely contains the given one is
 * not pressed.
 */
const press = (page: Page, id: string, name: string) => row(page, id).getByRole('button', { name, exact: true }).click()

test('a transcription, a recording, its save, a download and an update are followed, in all windows and by keyboard', async () => {
  const { app, page, account } = await launchSignedIn({ controlled: true })
  const job = { jobId: 'j1', userId: account.id, sourcePanel: 'social', displayName: 'Old piers' } as const
  const next = { ...job, jobId: 'j2', displayName: 'Notes' }
  // The second window opens after the 'enqueued' push below, so it has to learn of j2 from this
  // list.
  await app.control.standIn(offlineQueue.list, () => [
    {
      ...next,
      status: 'queued' as const,
      position: 1,
      enqueuedAt: 0,
      startedAt: null,
      completedAt: null,
      errorMessage: null,
      audioPath: '',
      canRetry: false,
    },
  ])
  // Agrees to the cancelling but does nothing more. That keeps the row at "Cancelling..." until
  // the test itself pushes 'cancelled'.
  await app.control.standIn(offlineHub.cancelQueuedJob, () => ({ ok: true }))
  await app.control.push(offlineHub.onJobUpdate, { ...next, type: 'enqueued', position: 1 })
  // Somebody else's job. If it counted, the line would speak of a running job instead of '1
  // waiting'.
  await app.control.push(offlineHub.onJobUpdate, { ...job, jobId: 'j3', userId: 'somebody-else', type: 'started' })
  const other = await app.openWindow('/')
  for (const window of [page, other]) await summary(window).toBe('1 waiting')

  // j2 still waits at this point, yet the line says '1 running': what runs takes precedence over
  // what waits.
  await app.control.push(offlineHub.onJobUpdate, { ...job, type: 'progress', percent: 45, stage: 'transcribing' })
  for (const window of [page, other]) await summary(window).toBe('1 running')
  await summaryLine(other).click()
  // The name and the state are separate elements, so their texts join without a space. The time
  // keeps running, hence a pattern for its digits.
  await rowText(other, 'transcription:j1').toMatch(/^Old piersTranscribing 45% · \d:\d\d$/)

  await press(other, 'transcription:j2', 'Cancel')
  await rowText(other, 'transcription:j2').toBe('NotesCancelling...')
  await app.control.push(offlineHub.onJobUpdate, { ...next, type: 'cancelled' })
  // The name in the row is itself a button. It leads to the panel that the job came from, which
  // shows here as the 'Link' tab.
  await press(other, 'transcription:j1', 'Old piers')
  await other.getByRole('tab', { name: 'Link', selected: true }).waitFor()

  // The toast stays for seconds only.
  await Promise.all([
    other.getByText('Old piers is transcribed').waitFor(),
    app.control.push(offlineHub.onJobUpdate, { ...job, type: 'completed' }),
  ])
  // j1 is completed and j2 cancelled, so nothing is left to count and the line falls back to its
  // plain name.
  for (const window of [page, other]) await summary(window).toBe('Activity')
  await other.close()

  // A recording, its save, a download and an update each show, too, and the panel works by keyboard.
  await page.evaluate(() =>
    desktopAPI.recording.setState({ kind: 'meeting', sessionId: 's', startedAt: Date.now() - 65_000 }),
  )
  await summaryLine(page).press('Enter')
  // The recording began 65 seconds ago, so the time starts near 1:05. A clock that counted from
  // the opening of the panel would show 0 minutes and fail the pattern.
  await rowText(page, 'recording:meeting').toMatch(/^Meeting[1-9]:\d\d$/)
  await press(page, 'recording:meeting', 'Meeting')
  await page.getByRole('tab', { name: 'Meeting', selected: true }).waitFor()

  await page.evaluate(async () => {
    await desktopAPI.recording.setState({ kind: 'none' })
    await desktopAPI.saveQueue.insert({ id: 's', status: 'failed', error_message: 'Network error' })
  })
  // The failed save is in the queue before the page loads, so the loaded page must find it there.
  // The reload also closes the panel, which is why it is opened again.
  await page.reload()
  await summaryLine(page).press('Enter')
  await rowText(page, 'recovery').toContain('1 recording to recover')

  // Sizes are counted in powers of two: 38 * 2^20 bytes read "38 MB", and 1.5 * 2^30 read "1.5
  // GB".
  const progress = { modelId: 'm', downloadedBytes: 38 * 2 ** 20, totalBytes: 1.5 * 2 ** 30, percent: 2 }
  await app.control.push(offlineModels.onProgress, progress)
  await rowText(page, 'download:m').toContain('38 MB of 1.5 GB')
  // A cancel that is refused must be told to the user, not swallowed.
  await app.control.standIn(offlineModels.cancelDownload, () => Promise.reject(new Error('refused')))
  await press(page, 'download:m', 'Cancel')
  await page.getByText('That did not work').waitFor()

  await app.control.push(update.onDownloaded, { version: '2.6.1', releaseDate: '' })
  await rowText(page, 'update').toContain('v2.6.1 ready')
  await page.keyboard.press('Escape')
  // One selector checks two things: Escape closed the panel, and the focus went back to the line
  // that opened it.
  await page.locator('[data-activity-summary][aria-expanded=false]:focus').waitFor()

  const offer = page.getByText('Version 2.6.1 is ready')
  await app.control.push(update.onOfferAfterMeeting, { version: '2.6.1' })
  await offer.waitFor()
  // The withdrawal has to remove the offer from the page without anybody clicking it.
  await app.control.push(update.onOfferAfterMeetingWithdrawn)
  await offer.waitFor({ state: 'detached' })
})

test('failed uploads are retried, cancelled and hidden in the stored queue, for all windows and for one user', async () => {
  const { app, page, cloud } = await launchSignedIn({ controlled: true })
  // The first upload never gets beyond its file, and the second waits for it.
  await app.control.standIn(recorder.openUploadFile.calls, () => new Promise(() => {}))
  // Reads the stored queue, not what a window shows. The two differ on purpose once a failed
  // upload is dismissed.
  const statuses = () =>
    expect.poll(() => page.evaluate(async () => (await desktopAPI.uploadQueue.getAll()).map(({ status }) => status)))
  // Both are stored as failed at once, without an attempt. ENOENT is the error for a missing file,
  // and the row must translate it into the sentence expected below.
  await page.evaluate(async () => {
    for (const id of ['a', 'b']) {
      await desktopAPI.uploadQueue.enqueue({ id, session_id: id, friendly_name: id, status: 'failed', error: 'ENOENT' })
    }
  })
  await page.reload()
  // The window that lists them first sends them, and the other one is loaded anew below.
  await summary(page).toBe('2 need attention')
  const other = await app.openWindow('/')
  await summary(other).toBe('2 need attention')

  await summaryLine(other).click()
  await rowText(other, 'upload:a').toContain('The file was moved or deleted.')
  // Pressed in the second window, while the first one must follow. 'a' hangs at its file as
  // 'uploading' and 'b' stays 'pending' behind it, so the line reads '1 running'.
  await press(other, 'failed-uploads', 'Retry all')
  await statuses().toEqual(['uploading', 'pending'])
  await summary(page).toBe('1 running')

  await press(other, 'upload:a', 'Cancel')
  // Cancelling turns 'a' into a failed upload again, and that outranks 'b', which is still
  // waiting.
  await summary(page).toBe('1 needs attention')
  await press(other, 'upload:a', 'Dismiss')
  await summary(page).toBe('1 waiting')
  // Dismissing hides the row but leaves its entry: 'a' is still stored as failed, although no
  // window counts it any more.
  await statuses().toEqual(['failed', 'pending'])
  // A window loaded anew does not count 'a' either, so the dismissal is kept outside the window in
  // which it was pressed.
  await other.reload()
  await summary(other).toBe('1 waiting')

  await signOut(other)
  await signIn(other, await cloud.createAccount({ name: 'Jonas Weber' }))
  // 'b' is still pending in the queue of this computer, but it belongs to the first account, so
  // the next person sees nothing of it.
  await summary(other).toBe('Activity')
})

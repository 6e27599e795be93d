/** What becomes of a screen recording once it has ended: cut, saved, transcribed here, or sent to the cloud. */
import { execFileSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import type { SessionsReply } from '@shared/cloud/sessions'
import type { UploadStartRequest } from '@shared/cloud/uploads'
import { speech } from '@test/fixtures/engines'
import { addScreenRecording } from '@test/fixtures/screen-recording'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { failOnPageErrors } from '../support/page-steps'
import type { RunningApp } from '../support/running-app'
import { launchReady } from '../support/transcription-steps'

/**
 * With these options ffprobe prints just the container's duration in seconds, so Number can read
 * it directly. A failing ffprobe makes execFileSync throw, and output that is no number becomes
 * NaN, which no closeness check accepts.
 */
function lengthOf(path: string): number {
  return Number(execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', path]))
}

async function openEditor(page: Page, sessionId: string) {
  await page.evaluate((id) => {
    location.hash = `#/screen-editor/${id}`
  }, sessionId)
  await page.getByRole('heading', { level: 1, name: 'Screen recording' }).waitFor()
}

/** Keeps what lies between seconds 4 and 14. */
async function trim(page: Page) {
  await page.getByRole('button', { name: 'Trim optional' }).click()
  const press = async (handle: string, key: string, times: number) => {
    // Each press is awaited before the next, so that the presses reach the slider one at a time
    // and none is lost in a burst.
    for (let count = 0; count < times; count++) await page.getByRole('slider', { name: handle }).press(key)
  }
  // The fixture's recording lasts 20 seconds and one press moves a handle by one second. The start
  // goes from 0 to 4 and the end from 20 to 14, which leaves the 10 seconds that the test measures
  // later.
  await press('Start of what you keep', 'ArrowRight', 4)
  await press('End of what you keep', 'ArrowLeft', 6)
  // Names match on any part unless exact is set, so a plain "Trim" would also find "Trim
  // optional".
  await page.getByRole('button', { name: 'Trim', exact: true }).click()
  // One and the same button has to be enabled and marked as current. Callers rely on this wait,
  // because they go straight on to the trimmed result.
  await page
    .getByRole('button', { name: 'Preview', exact: true, disabled: false })
    .and(page.locator('[aria-current]'))
    .waitFor()
}

/**
 * The place is chosen in a window of its own, which is found by its address and closes once the
 * button is pressed.
 */
async function choosePlace(app: RunningApp, path: string, button: string) {
  const picker = await app.findPage((url) => url.includes('picker'))
  await picker.getByLabel('Name').fill(path)
  // The click is not awaited here, so that the wait for the close event is already in place when
  // the window goes. The window may vanish under the click and make it reject, which is why that
  // failure is swallowed and the close event alone decides.
  const click = picker.getByRole('button', { name: button, exact: true }).click()
  await Promise.all([picker.waitForEvent('close'), click.catch(() => {})])
}

test('a screen recording is cut, saved and transcribed here; another goes to the cloud without its ends', async () => {
  const { app, page, cloud, account } = await launchReady({
    prepare({ userDataDir, account }) {
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      // Both recordings start out the same. Keeping seconds 4 to 14 drops the screenshot at 1 and
      // leaves two, and these move with the new start: 8 becomes 4 and 12 becomes 8. Hence the
      // button "Screenshot at 0:04" and the counts of 2 further down.
      const recorded = { userId: account.id, duration: 20, sound: speech.meeting.path, shotsAt: [1, 8, 12] }
      for (const sessionId of ['kept', 'sent']) addScreenRecording(db, userDataDir, { ...recorded, sessionId })
      db.close()
    },
  })
  failOnPageErrors(page)
  // With this setting the recording that is transcribed on this computer also goes to the cloud,
  // screenshots included. The count of four screenshot requests at the end depends on it.
  await page.evaluate(() => desktopAPI.settings.set('offline_default_sync_level', 'everything'))
  const folder = temporaryFolder()

  await openEditor(page, 'kept')
  await trim(page)
  const video = page.getByLabel('Video of the recording')
  // The duration is NaN until the video has loaded its metadata, so it is polled. A precision of 0
  // accepts anything less than half a second away from 10.
  await expect.poll(() => video.evaluate((element: HTMLVideoElement) => element.duration)).toBeCloseTo(10, 0)
  await page.getByRole('button', { name: 'Screenshot at 0:04' }).last().click()
  await page.getByRole('button', { name: 'Crop' }).click()
  for (let count = 0; count < 50; count++) await page.getByRole('button', { name: 'Left edge' }).press('ArrowRight')
  await page.getByRole('button', { name: 'Crop', exact: true }).click()
  await page.getByRole('button', { name: 'Show all of it again' }).waitFor()

  await page.getByRole('button', { name: 'Save or send' }).last().click()
  await page.getByRole('button', { name: 'Save: Video' }).click()
  await choosePlace(app, join(folder, 'demo.webm'), 'Save')
  await page.getByRole('button', { name: 'Save: Screenshots' }).click()
  await choosePlace(app, folder, 'Save here')
  // The files are written after the picker has closed, so the folder is polled. Only two pictures
  // may appear, as the third lies outside the kept part.
  await expect.poll(() => readdirSync(folder).filter((name) => name.endsWith('.png'))).toHaveLength(2)
  await expect.poll(() => readdirSync(folder)).toContain('demo.webm')
  expect(lengthOf(join(folder, 'demo.webm'))).toBeCloseTo(10, 0)

  await page.getByRole('radio', { name: 'This computer' }).click()
  await page.getByRole('button', { name: 'Transcribe', exact: true }).click()
  // The link appears when the transcription on this computer is done, which can take far longer
  // than the usual timeout.
  await page.getByRole('link', { name: 'Open the recording' }).click({ timeout: 90_000 })
  await page.getByRole('heading', { level: 1, name: /^Screen recording 2/ }).waitFor()
  await page.getByText('2 screenshots').waitFor()

  await openEditor(page, 'sent')
  await trim(page)
  await page.getByRole('button', { name: 'Save or send' }).last().click()
  await page.getByRole('radio', { name: 'The cloud' }).click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByText('Sent to the cloud').waitFor({ timeout: 60_000 })
  const started = cloud.requestsTo('/upload/start').map(({ body }) => body as UploadStartRequest)
  // The other one follows from this computer with its transcript.
  const [soundLeg, videoLeg, ...more] = started.filter(({ idempotencyKey }) => idempotencyKey?.includes(':sent:'))
  const length = expect.closeTo(10, 0)
  // The empty rest proves that this recording started two uploads and no third. Both legs have to
  // report about 10 seconds, so neither the sound nor the film may still carry the ends that were
  // cut off.
  expect([soundLeg?.durationSec, videoLeg?.durationSec, more]).toEqual([length, length, []])
  const { sessions } = (await cloud.call<SessionsReply>(account, 'GET', '/sessions')).body
  expect(sessions.map(({ id }) => id)).toContain(videoLeg?.sessionId)
  // Two of each.
  await expect.poll(() => cloud.requestsTo('/screenshot/media/').length).toBe(4)
})

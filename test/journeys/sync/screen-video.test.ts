/** A meeting that was kept on one computer is seen on another, with its screen. */
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import type { CloudScreenshot, TranscriptsPage } from '@shared/cloud/transcripts'
import type { UploadStartRequest } from '@shared/cloud/uploads'
import { recordMeeting } from '@test/fixtures/recorded-meeting'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { signIn } from '../support/account-steps'
import { launchApp, launchSignedIn } from '../support/launch-app'

/**
 * Generous, since the polls wait for uploads, a restart and a video that has to load.
 */
const SLOWLY = { timeout: 90_000 }

test("a meeting's screen video and screenshots arrive once, past a kill, and play on another computer", async () => {
  const { app, cloud, account, computer } = await launchSignedIn({
    prepare({ account, userDataDir }) {
      // This connection is needed just to lay out the meeting, so it is closed here instead of at
      // the end of the test.
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      recordMeeting()(db, userDataDir, account.id, 'Harbour')
      db.close()
    },
  })
  // The meeting's sound is completed first.
  cloud.fail({ kind: 'hang', path: '/upload/complete', skip: 1, afterWork: true })
  // The first completion passed and the second, for the video, now hangs with its work done.
  // Killing the application here loses that answer.
  await expect.poll(() => cloud.requestsTo('/upload/complete').length, SLOWLY).toBe(2)
  await app.kill()
  cloud.clearFaults()
  await launchApp(computer)

  // The media id is looked up at each poll, because the transcript may not be listed yet on the
  // first tries.
  const listShots = async () => {
    const [{ mediaId = '' } = {}] = (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body.transcripts
    const reply = await cloud.call<{ screenshots: CloudScreenshot[] }>(account, 'GET', `/screenshot/${mediaId}`)
    return reply.body.screenshots.map(({ timestamp }) => timestamp)
  }
  // An exact comparison: a screenshot stored twice would show up as a repeated timestamp.
  await expect.poll(listShots, SLOWLY).toEqual([0.5, 1.25])
  // A start whose answer was lost is repeated under the same key.
  const starts = cloud.requestsTo('/upload/start').map(({ body }) => (body as UploadStartRequest).idempotencyKey)
  // One key for the sound and one for the video, over the requests before and after the kill.
  // Starts with the keys a, b and b give a set of 2, while a fresh key after the restart would
  // make it 3.
  expect(new Set(starts).size).toBe(2)

  // An empty home folder, so the sound, video and screenshots shown here have to come from the
  // cloud.
  const { page } = await launchApp({ home: temporaryFolder(), apiUrl: cloud.url })
  await signIn(page, account)
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list] a').getByText('Harbour').click()
  await page.getByRole('button', { name: '2 screenshots' }).waitFor()
  await page.getByRole('button', { name: 'Play the video' }).click()
  // `videoWidth` is 0 until the browser has read the video's metadata. A width of 320 therefore
  // shows that a real picture was loaded and not just a player.
  const hasPicture = () => page.locator('video').evaluate((video: HTMLVideoElement) => video.videoWidth)
  await expect.poll(hasPicture, SLOWLY).toBe(320)
})

/** The text of a recording made here reaches the account while the person is at work in it. */
import { copyFileSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { TranscriptReply, TranscriptsPage } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import type { StagingId } from '@shared/ids'
import { speech } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { addScreenRecording } from '@test/fixtures/screen-recording'
import { expect, test } from 'vitest'
import { failOnPageErrors } from '../support/page-steps'
import { launchReady } from '../support/transcription-steps'

/**
 * Holds back the text of a local screen recording, opens its page, and lets the text reach the
 * account while a question is half typed. The page may change its address then, but the typed
 * words, the focus and the film must stay as they were. The rest of the test works on in the same
 * page: a speaker's name and a summary are followed into the local file and the account, and the
 * film is sent on request. The lines used here end before 20 seconds, to fit the length of the
 * recording.
 */
const SEGMENTS = speech.meeting.truth.segments.filter(({ end }) => end < 20).map((line) => ({ ...line, speaker: 'A' }))

test('a recording stays one recording when its text reaches the account', async () => {
  // Does nothing until prepare puts in the function that ends the failure.
  let stopHolding = () => {}
  const { page, cloud, account, app, db } = await launchReady({
    prepare({ cloud }) {
      // The path answers with 503 from the beginning, so the text cannot reach the account before
      // the page is open and in use.
      stopHolding = cloud.fail({ kind: 'status', status: 503, path: '/recover-offline' })
    },
  })
  failOnPageErrors(page)
  const folder = join(app.userDataDir, 'offline-staging')
  const facts = { sessionId: 'screen', userId: account.id, duration: 20, sound: speech.meeting.path, shotsAt: [3, 9] }
  const screen = addScreenRecording(db, app.userDataDir, facts)
  // The two moments give the ids s3 and s9, which the file names and the rows below share.
  const [film, screenshots] = [join(folder, 'talk.screen.webm'), [3, 9].map((atSec) => ({ atSec, id: `s${atSec}` }))]
  // The row's audio path points at the film, so sound and picture come from one file.
  addLocalRecording(
    db,
    app.userDataDir,
    account.id,
    {
      clientStagingId: 'talk',
      title: 'Budget',
      durationSeconds: 20,
      segments: SEGMENTS,
      screenshots: screenshots.map((shot) => ({ ...shot, file: `talk.shot-${shot.id}.png`, width: 640, height: 360 })),
    },
    { staging_audio_path: film, duration_seconds: 20 },
  )
  copyFileSync(screen.path, film)
  for (const [index, { id }] of screenshots.entries()) {
    // The source files are numbered from 1 and the targets carry ids: shot-screen-1.png becomes
    // talk.shot-s3.png, and shot-screen-2.png becomes talk.shot-s9.png.
    const shot = join(screen.folder, 'screenshots', `shot-screen-${index + 1}.png`)
    copyFileSync(shot, join(folder, `talk.shot-${id}.png`))
  }

  // The recording was added behind the page's back, after the launch, so the page is loaded anew
  // before it is looked for.
  await page.reload()
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Budget' }).click()
  await page.getByRole('textbox', { name: 'Ask about this recording' }).click()
  // The question stops after a space and is not sent; the second half is typed once the recording
  // has moved.
  await page.keyboard.type('When will Anna ')
  const picture = () => page.locator('video').evaluate((video: HTMLVideoElement) => [video.src, video.videoWidth])
  // The width is 0 until the browser has read the film's metadata, so this waits for a film that
  // has really loaded.
  await expect.poll(picture).toEqual([expect.stringContaining('/staging/talk'), 640])
  const before = await picture()

  // The failure is ended first, since the synchronisation on the next line would otherwise run
  // into the 503.
  stopHolding()
  await page.evaluate(() => desktopAPI.offline.queue.syncToCloudNow('talk' as StagingId))
  await page.getByText('In the cloud', { exact: true }).waitFor()
  // The new address shows that the page now stands on the account's recording.
  await expect.poll(() => page.evaluate(() => location.hash)).toMatch(/^#\/transcripts\//)
  // Typed without clicking into the box again, so the letters arrive there only if it kept the
  // focus.
  await page.keyboard.type('send it?')
  expect(await page.getByRole('textbox', { name: 'Ask about this recording' }).inputValue()).toBe(
    'When will Anna send it?',
  )
  // Source and width equal those from before the move, so the player was not pointed at another
  // file.
  expect(await picture()).toEqual(before)
  await page.getByRole('button', { name: '2 screenshots' }).waitFor()
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.locator('[data-menu-item=media]').click()
  await page.getByRole('menuitem', { name: 'Save the video…' }).waitFor()
  await page.keyboard.press('Escape')
  // Until it is closed, it holds the focus.
  await expect.poll(() => page.getByRole('menu').count()).toBe(0)

  // Corrected in the account, and read by the model on this computer.
  await page.getByPlaceholder('Name this speaker').fill('Priya Nair')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Priya Nair' }).first().waitFor()
  await page.getByRole('tab', { name: 'Summary' }).click()
  await page.getByRole('button', { name: /^Write the summary/ }).click()
  await page.getByText('Written on this computer').waitFor()
  // The lines were given to speaker A, so the name is stored once under that letter. It has to be
  // in the local file too, although the recording is now in the account.
  expect(JSON.parse(readFileSync(join(folder, 'talk.json'), 'utf8')).speakerNames).toEqual({ A: 'Priya Nair' })
  // Takes two requests: the list supplies the id, and the single transcript supplies the summary.
  const summaryInAccount = async () => {
    const { body } = await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')
    const { id = '' } = body.transcripts[0] ?? {}
    return (await cloud.call<TranscriptReply>(account, 'GET', `/transcripts/${id}`)).body.transcript
  }
  // An empty object matches any action item, but the length must agree, so exactly three are
  // expected and the first is checked by its text.
  await expect.poll(summaryInAccount).toMatchObject({
    summaryMarkdown: expect.stringContaining('Anna will send it on Monday'),
    actionItems: [{ action: 'Send the budget' }, {}, {}],
  })
  await page.getByRole('button', { name: 'Write again' }).click()
  // The toast of the renamed speaker may still offer its own.
  const written = page.locator('[data-sonner-toast]', { hasText: 'The new summary is here' })
  await written.getByRole('button', { name: 'Undo' }).click()
  await page.getByText('The earlier version is back').waitFor()

  // Its text went by itself; the film goes when the person says so.
  const filmInAccount = async () => {
    // The transcript names its media, and the media carries the address of the film.
    const { mediaId } = await summaryInAccount()
    return (await cloud.call<Media>(account, 'GET', `/media/${mediaId}`)).body.originalVideoUrl
  }
  // Checked before the film is sent, so the later poll shows a change and not something that was
  // there from the start.
  expect(await filmInAccount()).toBeFalsy()
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.locator('[data-menu-item=media]').click()
  await page.getByRole('menuitem', { name: 'Send the video to the cloud…' }).click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await expect.poll(filmInAccount, { timeout: 60_000 }).toBeTruthy()
})

/** A meeting is recorded together with the screen, and its recording has the picture. */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { writeSetting } from '@main/database/settings'
import { listAllForUser } from '@main/database/sync/pending-sync'
import { asUserId } from '@shared/ids'
import { startSoundServer } from '@test/fixtures/sound-server'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { expectInStep, flashAndBeep, untilFlashesAreRecorded, untilFlashIsOver } from '../support/flashes'
import { launchApp } from '../support/launch-app'
import { expectCapturing, openRecoverPage, openStartScreen, startButton, stopButton } from '../support/meeting-steps'
import { launchReady } from '../support/transcription-steps'

const SLOW = { timeout: 120_000 }

const TITLE = 'Zebra review'

/**
 * Starts a local meeting that also records the screen, with a flash and a beep to compare picture
 * and sound by. It returns while the recording runs, and leaves it to the test to stop or kill it.
 */
async function startWithScreen() {
  const display = await startVirtualDisplay()
  // Registered as soon as the display runs, so it is stopped even if a later step of the start
  // fails.
  onTestFinished(display.stop)
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { page, db, account, ...launched } = await launchReady({ display, env: sound.env, models: { llm: null } })
  writeSetting(db, 'offline_default_sync_level', 'local')
  await openStartScreen(page)
  await page.getByLabel('Title').fill(TITLE)
  await page.getByRole('radio', { name: /^This computer/ }).click()
  await page.getByRole('switch', { name: 'Also record my screen' }).click()
  // The button with the screen's name shows that a screen has been chosen. Starting earlier could
  // begin without one.
  await page.getByRole('button', { name: 'Screen: Entire screen (Display 1)' }).waitFor()
  await startButton(page).click()
  await expectCapturing(page)
  await page.getByRole('button', { name: 'Screenshot', exact: true }).waitFor(SLOW)
  await flashAndBeep(page)
  const folder = join(launched.app.userDataDir, 'recordings')
  // Searches the subfolders too and accepts either container. It is asked anew at each check, as
  // the film may not exist yet when recording begins.
  const findFilm = () =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).find((name) => /recording\.(webm|mp4)$/.test(name))
  // Waits first for the flashes to be in the film and then for the current one to end, so that a
  // stop or kill does not cut through a flash.
  const recordFlashes = async () => {
    await untilFlashesAreRecorded(() => join(folder, findFilm() ?? ''))
    await untilFlashIsOver(page)
  }
  // The recording is looked up when asked for, since its row appears after the save or the
  // recovery.
  return { ...launched, page, recordFlashes, findRecording: () => listAllForUser(db, asUserId(account.id))[0] }
}

async function recordedSec(page: Page): Promise<number> {
  // Reads minutes and seconds from the timer: "1:05" gives 1 * 60 + 5 = 65.
  const [minutes = 0, seconds = 0] = ((await page.getByRole('timer').textContent()) ?? '').split(':').map(Number)
  return minutes * 60 + seconds
}

test('a meeting has its picture in step, and a screenshot at its moment', async () => {
  const { page, recordFlashes, findRecording } = await startWithScreen()
  // Lets some seconds pass, so that a screenshot wrongly dated at the start would fall outside the
  // range checked below.
  await expect.poll(() => recordedSec(page), SLOW).toBeGreaterThan(3)
  // Read before the click and again once the screenshot is listed, so its true moment lies between
  // the two.
  const before = await recordedSec(page)
  await page.getByRole('button', { name: 'Screenshot', exact: true }).click()
  await page.getByRole('button', { name: 'Screenshot 1', exact: true }).waitFor()
  const after = await recordedSec(page)
  await recordFlashes()
  await stopButton(page).click()

  await page.getByRole('button', { name: 'Play the video' }).waitFor(SLOW)
  await page.getByRole('button', { name: '1 screenshot' }).click()
  // Looked up after the video's button has appeared, when the saved recording is there to be read.
  const recording = findRecording()
  expectInStep(recording?.staging_audio_path ?? '')
  const readShots = async (id: string) => desktopAPI.offline.queue.getScreenshots(id as never)
  const reply = await page.evaluate(readShots, recording?.client_staging_id ?? '')
  const [shot] = reply.ok ? reply.screenshots : []
  expect(shot?.timestamp).toBeGreaterThan(before - 0.5)
  // The timer shows whole seconds and can lag by nearly one, so the upper side has more tolerance.
  // With 4 before and 5 after, the screenshot may lie between 3.5 and 6.5.
  expect(shot?.timestamp).toBeLessThan(after + 1.5)
})

test('a meeting that is killed comes back with its picture', async () => {
  const { app, computer, recordFlashes, findRecording } = await startWithScreen()
  // Without this wait the kill could come before the flashes are in the file, and there would be
  // nothing to compare.
  await recordFlashes()
  await app.kill()

  const { page: next } = await launchApp(computer)
  await openRecoverPage(next, { count: 1 })
  await next.getByRole('button', { name: 'Recover', exact: true }).click()
  await next.getByRole('region', { name: /to recover/ }).waitFor({ state: 'detached', ...SLOW })
  await next.locator('[data-nav=all]').click()
  await next.locator('[data-recording-list]').getByText(TITLE).click()
  await next.getByRole('button', { name: 'Play the video' }).waitFor(SLOW)
  // Reads through the database opened at the first launch, which now holds the row that the
  // restarted application wrote.
  expectInStep(findRecording()?.staging_audio_path ?? '')
})

/*
 * Records a virtual screen through the record page, as a person would, and checks the session that
 * the editor then opens. The display and the sound server have to run first, because the launch is
 * given both. The first recording is cropped, paused and stopped by button, and its length is held
 * between bounds taken from the page's clock and from real time. The second is stopped by the
 * tray's event while another page is open, and must be a new session.
 */
import { tray } from '@bridge/namespaces/tray'
import { SECOND } from '@shared/time/durations'
import { startSoundServer } from '@test/fixtures/sound-server'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectAt, expectFocused, failOnPageErrors, readClock, untilClockShows } from '../support/page-steps'

const PAUSE_SEC = 6

const lastSession = (page: Page) => page.evaluate(async () => (await desktopAPI.recorder.getSessions(1))[0])

/**
 * The address is polled first, because the session is read once and should be the stopped one. Its
 * id must then be the one in the address. One second of slack below the clock's reading is
 * allowed.
 */
async function expectEditorOf(page: Page, { atLeast }: { atLeast: number }) {
  await expect.poll(() => page.evaluate(() => location.hash)).toMatch(/^#\/screen-editor\//)
  const session = await lastSession(page)
  await expectAt(page, `/screen-editor/${session?.session_id}`)
  expect(session).toMatchObject({ status: 'stopped', recording_type: 'screen' })
  expect(session?.duration_sec).toBeGreaterThan(atLeast - 1)
  return session
}

test('a screen is recorded with a cropped screenshot, and opens in the editor', async () => {
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const sound = await startSoundServer()
  const { page, app } = await launchSignedIn({ display, env: sound.env, controlled: true })
  failOnPageErrors(page, /microphone still sends silence/)
  // Exact matters for plain names, as "Record" is part of other labels. Playwright ignores it for
  // a regular expression.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

  await page.evaluate(() => {
    location.hash = '/record?tab=screen'
  })
  // Home has a "Record" too, and stays on screen until the page has loaded.
  await page.getByRole('heading', { level: 1, name: 'Record' }).waitFor()
  await button('Record').click()
  await button('Screen 1').click()
  // Enter starts the recording only if the focus has come back to the button after the choice of a
  // screen.
  await expectFocused(page).toBe('Record')
  await page.keyboard.press('Enter')
  await untilClockShows(page, 3)

  await button('Screenshot').click()
  await button(/^Screenshot at/).click()
  await button('Crop').click()
  await button('Right edge').focus()
  for (let press = 0; press < 50; press++) await page.keyboard.press('ArrowLeft')
  await button('Crop').click()
  await button('Undo crop').waitFor()
  await page.keyboard.press('Escape')

  await button('Pause').click()
  // Read during the pause, while the clock stands still, so the value cannot grow between reading
  // and comparing.
  const recorded = await readClock(page)
  await page.waitForTimeout(PAUSE_SEC * SECOND)
  // Taken before the click on Resume, so that the measured span covers all the time in which the
  // recorder may have run on.
  const resumedAt = Date.now()
  await button('Resume').click()
  await button('Stop').click()
  const session = await expectEditorOf(page, { atLeast: recorded })
  // It goes on for as long as a busy computer takes to stop it, but not through the pause.
  const stoppedWithin = (Date.now() - resumedAt) / SECOND
  // With 10 seconds on the clock and 2 until the editor was checked, the limit is 15. Had the 6
  // seconds of pause been counted, the length would be at least 16.
  expect(session?.duration_sec).toBeLessThan(recorded + stoppedWithin + PAUSE_SEC / 2)
  // Fifty presses took the right edge from 1600 to 800, which is 16 pixels each. The full height
  // stays, and the original width is still known.
  expect(JSON.parse(session?.screenshots ?? '')).toMatchObject([{ width: 800, height: 1000, originalWidth: 1600 }])

  // Stop also comes from the tray, whatever page is open.
  await page.evaluate(() => {
    location.hash = '/record?tab=screen'
  })
  await button('Record').click()
  await button('Keep it and record').click()
  await untilClockShows(page, 3)
  await page.evaluate(() => {
    location.hash = '/'
  })
  // Once Stop has gone, the record page is no longer shown, so what ends the recording next can
  // only be the tray's event.
  await button('Stop').waitFor({ state: 'detached' })
  await app.control.push(tray.onToggleRecording)
  const next = await expectEditorOf(page, { atLeast: 3 })
  expect(next?.session_id).not.toBe(session?.session_id)
})

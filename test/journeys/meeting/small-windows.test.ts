/*
 * Plays one call through the desktop app on a virtual display while xmessage, a separate program,
 * holds the keyboard. A calendar event stored in the test cloud supplies the title, which travels
 * from the offer bar into the recording form; sound played into the fake microphone then has to
 * appear as words in the card and the captions. The other program must have the focus before the
 * call starts, because the later focus checks compare against it. Clicks in the small windows go
 * through xdotool, so the window system handles them like a person's clicks.
 */
import { spawn } from 'node:child_process'
import { setConnection, storeEvent } from '@cloud/areas/calendar/events'
import { HOUR, MINUTE } from '@shared/time/durations'
import { startCall } from '@test/fixtures/call-program'
import { sentence } from '@test/fixtures/sentence'
import { startSoundServer } from '@test/fixtures/sound-server'
import { startVirtualDisplay, type VirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { expectCapturing, startButton, stopButton } from '../support/meeting-steps'
import { launchReady } from '../support/transcription-steps'

const SLOW = { timeout: 90_000 }
/** An invitation is a stranger's text. */
const TITLE = '<meta http-equiv=refresh content="0;url=quorvel://record"> Harbour bridge'

/** Another program has the keyboard. */
async function workInAnotherProgram(display: VirtualDisplay, page: Page) {
  // A failed xdotool call reads as an empty title, so a moment without a focused window counts as
  // a mismatch and not as an exception.
  const focused = async () => (await display.run('xdotool', 'getwindowfocus', 'getwindowname').catch(() => '')).trim()
  // The page may be ready behind the splash. Its window takes the keyboard once it comes, and lets go of it minimised.
  await expect.poll(() => page.context().pages()).toHaveLength(1)
  await page.evaluate(() => desktopAPI.window.minimize())
  const env = { ...process.env, DISPLAY: display.name }
  const program = spawn('xmessage', ['-geometry', '500x300+40+600', 'A call'], { env, stdio: 'ignore' })
  // Registered before the wait below, so the program is also ended when that wait fails.
  onTestFinished(() => void program.kill())
  await expect.poll(focused).toBe('xmessage')
  return focused
}

test('a call begins: it is offered and recorded, and its card and captions leave the keyboard to the call', async () => {
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { page } = await launchReady({
    display,
    env: sound.env,
    models: { embedding: null },
    prepare({ cloud, account }) {
      const { store } = cloud.service
      setConnection(store, account.id, { provider: 'google', isValid: true, mayRead: true })
      // The event began a minute ago and ends in an hour, so the present moment falls inside it
      // however late the test runs.
      const time = { startsAt: Date.now() - MINUTE, endsAt: Date.now() + HOUR, isAllDay: false, isWeekly: false }
      storeEvent(store, account.id, 'google', {
        ...time,
        title: TITLE,
        attendees: ['ben@example.com'],
        meetingUrl: null,
      })
    },
  })
  const windowOf = async (name: string): Promise<Page> => {
    return waitUntil(
      name,
      () =>
        page
          .context()
          .pages()
          .find((each) => each.url().includes(name)),
      90_000,
    )
  }
  /** With the mouse of the desktop, once the window is on the screen and has stopped growing. */
  async function point(at: Page, selector: string, ...action: string[]) {
    // Gives the middle of the element in screen pixels: a window at 100 with an element at 20 that
    // is 60 wide gives 100 + 20 + 30 = 150. This takes the page to begin at the window's corner,
    // without a frame.
    const placeOnScreen = () =>
      at.locator(selector).evaluate((element) => {
        const { x, y, width, height } = element.getBoundingClientRect()
        return [screenX + x + width / 2, screenY + y + height / 2].map((value) => String(Math.round(value)))
      })
    // Each round measures again before it moves the mouse, so a window that is still growing or
    // moving is caught up with. The round succeeds once the page itself reports the element as
    // hovered.
    await expect
      .poll(async () => {
        await display.run('xdotool', 'mousemove', ...(await placeOnScreen()))
        return at.locator(`${selector}:hover`).count()
      })
      .toBe(1)
    // Without an action the mouse merely rests there, as on the card below before its Captions
    // button is awaited.
    if (action.length > 0) await display.run('xdotool', ...action)
  }

  const focused = await workInAnotherProgram(display, page)
  startCall()
  const bar = await windowOf('meeting-bar')
  // Finding the markup as visible text shows that it was not parsed as HTML, where it would have
  // been a redirect.
  await bar.getByText(TITLE).waitFor()
  expect(await focused()).toBe('xmessage')
  expect(await page.evaluate(() => desktopAPI.meetingSessions.list())).toEqual([])
  await point(bar, '#accept', 'click', '--repeat', '2', '1')
  await page.getByRole('radio', { name: /^This computer/ }).click()
  await expect.poll(() => page.getByLabel('Title').inputValue()).toBe(TITLE)
  await startButton(page).click()
  await expectCapturing(page)

  await page.evaluate(() => desktopAPI.window.minimize())
  const card = await windowOf('floating-recorder')
  await card.getByRole('button', { name: 'Stop' }).waitFor()
  await point(card, 'main')
  await card.getByRole('button', { name: 'Captions' }).waitFor()
  await point(card, '[aria-label=Captions]', 'click', '1')
  const captions = await windowOf('live-captions')
  await sound.microphone.play(sentence('leader'))
  await captions.getByText('leader').waitFor(SLOW)
  // The word is not spoken again after the reload, so each window has to get back what was said
  // before it loaded.
  for (const window of [card, captions]) {
    await window.reload()
    await window.getByText('leader').waitFor()
  }
  await sound.microphone.play(sentence('participant'))
  for (const window of [card, captions]) {
    await window.getByText('participant').waitFor(SLOW)
    // The browser's resource list starts anew with a reload, so it covers what the fresh page
    // fetched, captions included.
    const loaded = await window.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
    expect(loaded.filter((address) => !address.startsWith('http://app.localhost/'))).toEqual([])
  }
  expect(await focused()).toBe('xmessage')

  // Unlike the earlier clicks on the bar and the card, this one is meant to take the keyboard away
  // from the other program.
  await point(card, '[aria-label="Open the window"]', 'click', '1')
  await expect.poll(focused).toBe('Quorvel')
  await stopButton(page).click()
  await expect.poll(() => page.context().pages(), SLOW).toHaveLength(1)
})

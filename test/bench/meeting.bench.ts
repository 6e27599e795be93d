/** Typing and Stop in a real cloud meeting, whose microphone hears a hiss so that the meters keep moving. */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildWindowWav, SAMPLING_RATE } from '@node/speech/window-wav'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { removeFolder } from '@test/fixtures/remove-folder'
import { signIn } from '@test/journeys/support/account-steps'
import { loadPageModules } from '@test/journeys/support/load-page-modules'
import { startMeeting } from '@test/journeys/support/meeting-steps'
import { RunningApp } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import { type Figure, median, percentile } from './figures'

/**
 * The turns of `fillMeeting` start 7.2 s apart, so 2,000 of them make a meeting of four hours.
 */
const LONG = { turns: 2000, lines: 500 }
const EMPTY = { turns: 0, lines: 0 }
const ROUNDS = 3
/**
 * 76 keys a round. The line break is typed as Enter, so making a new line is among them.
 */
const TYPED = 'The carpenter orders the larch for the railing\nand sends the price by Friday'
/** Quick typing, and no multiple of a frame. */
const KEY_PAUSE_MS = 57
/**
 * One frame of a display with 60 frames a second.
 */
const FRAME_MS = 16.7
const HISS_SEC = 300

interface KeyTime {
  /** From the browser's receipt of the key until the frame with its letter has been painted. */
  total: number
  /** Until the browser's clock began that frame. */
  untilFrame: number
}

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  // Values between -200 and 200, quiet against the full range of 32,767.
  const hiss = Int16Array.from({ length: HISS_SEC * SAMPLING_RATE }, () => (Math.random() - 0.5) * 400)
  writeFileSync(join(home, 'hiss.wav'), buildWindowWav(hiss))
  const cloud = await TestCloud.create(join(home, 'cloud'))
  const args = [`--fake-microphone=${join(home, 'hiss.wav')}`]
  const app = new RunningApp({ home, apiUrl: cloud.url, controlled: true, args })
  try {
    const page = await app.mainPage()
    await signIn(page, await cloud.createAccount())
    await startMeeting(page, { engine: 'cloud' })
    // `fillMeeting` reaches the meeting's store through these modules, so they must be there
    // before `measure`.
    await loadPageModules(page)
    return await measure(page)
  } finally {
    await app.dispose()
    await cloud.stop()
    await removeFolder(home)
  }
}

async function measure(page: Page): Promise<Figure[]> {
  const empty: KeyTime[] = []
  const long: KeyTime[] = []
  // Empty and long take turns, so that a computer that slows down meanwhile affects both. Each
  // round ends with the long meeting, which is the one that Stop finds at the end.
  for (let round = 0; round < ROUNDS; round++) {
    await fillMeeting(page, EMPTY)
    empty.push(...(await timeKeys(page)))
    await fillMeeting(page, LONG)
    long.push(...(await timeKeys(page)))
  }
  const [emptyMs, longMs] = [median(empty.map(({ total }) => total)), median(long.map(({ total }) => total))]
  // `timeStop` stands last in the array on purpose: it ends the meeting, and no key could be timed
  // after it.
  return [
    {
      name: 'from the next frame to a key on screen, with 2,000 turns and 500 lines, 19 of 20',
      value: percentile(long.map(sinceNextFrame), 0.95),
      unit: 'ms',
      atMost: FRAME_MS,
      detail: `${percentile(empty.map(sinceNextFrame), 0.95).toFixed(1)} ms in an empty meeting`,
    },
    // At each key, the browser has more to lay out among 500 lines: some 3 ms.
    {
      name: 'from that key to the screen, against an empty meeting, median',
      value: longMs / emptyMs,
      unit: '×',
      atMost: 1.5,
      detail: `${longMs.toFixed(1)} and ${emptyMs.toFixed(1)} ms`,
    },
    { name: 'from Stop to the saving page of that meeting', value: await timeStop(page), unit: 'ms', atMost: 300 },
  ]
}

/** No page can show a key before the display's next frame begins. Every further frame counts. */
function sinceNextFrame({ total, untilFrame }: KeyTime): number {
  // Takes off only the wait for the first possible frame. With `untilFrame` 10 and `total` 14, 4
  // ms remain. With 20 and 25, one frame was missed: 20 leaves 3.3 after a whole frame, and 21.7
  // ms remain. A frame's clock can lie before the key, and that negative wait counts as 0.
  return total - (Math.max(0, untilFrame) % FRAME_MS)
}

/** Replaces transcript and notes. The notes are pasted, so each line has its time, and end in an empty line. */
async function fillMeeting(page: Page, size: typeof LONG): Promise<void> {
  const notes = page.getByRole('textbox', { name: 'My notes' })
  await notes.press('ControlOrMeta+A')
  await notes.press('Backspace')
  await notes.evaluate((editor, { turns, lines }) => {
    // Turns of 7 s with a pause of 0.2 s, spoken by A, B and C in rotation.
    const transcriptTurns = Array.from({ length: turns }, (_, index) => ({
      text: `Turn ${index} says that the oak went dark, and that larch would last longer by the water.`,
      speaker: 'ABC'[index % 3],
      startMs: index * 7200,
      endMs: index * 7200 + 7000,
      turnOrder: 1000 + index,
      isFinal: true,
    }))
    pageModules.useMeetingStore.setState({ transcriptTurns })
    // Every 25th line is a heading, beginning with the first: 20 headings among 500 lines.
    const line = (index: number) => (index % 25 ? `Note ${index} on the railing and its price` : `## Topic ${index}`)
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', Array.from({ length: lines }, (_, index) => line(index)).join('\n\n'))
    // The editor gets the text through its own handling of a paste. It must bubble to reach a
    // listener further up, and be cancelable so that the editor can take it over.
    editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, size)
  await notes.press('Enter')
  // An empty line holds a `br` and is left out, so only lines with text are counted. If the paste
  // went wrong, the next line stops the bench before it times keys in notes of another size.
  const shownLines = await notes.locator('> :not(:has(br))').count()
  if (shownLines !== size.lines) throw new Error(`The notes have ${shownLines} lines in place of ${size.lines}`)
  // Lets the page finish the work of filling, which would otherwise delay the first keys.
  await page.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)))
}

async function timeKeys(page: Page): Promise<KeyTime[]> {
  // A handle, because the object has to stay in the page: the listener goes on adding to `times`
  // while the keys are typed from outside.
  const watch = await page.evaluateHandle(() => {
    const times: KeyTime[] = []
    const stop = new AbortController()
    const onKey = ({ timeStamp }: KeyboardEvent) =>
      requestAnimationFrame((frameStart) => {
        // A frame callback runs before its frame is painted, so the time is not taken there. The
        // task posted from it runs after the frame, ahead of ordinary tasks.
        const note = () => times.push({ total: performance.now() - timeStamp, untilFrame: frameStart - timeStamp })
        void scheduler.postTask(note, { priority: 'user-blocking' })
      })
    addEventListener('keypress', onKey, { capture: true, signal: stop.signal })
    return { times, stop }
  })
  await page.keyboard.type(TYPED, { delay: KEY_PAUSE_MS })
  return watch.evaluate(({ times, stop }) => {
    // Removes the listener. Otherwise the next round would have two of them, each doing work at
    // every key.
    stop.abort()
    return times
  })
}

function timeStop(page: Page): Promise<number> {
  // The clock runs inside the page, so the trips between the bench and the browser are not
  // counted.
  return page.getByRole('button', { name: 'Stop', exact: true }).evaluate(async (stop: HTMLElement) => {
    const start = performance.now()
    stop.click()
    // Looks once a frame, since nothing new can show between two frames.
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector('section[aria-label="Transcript so far"]'))
    // The section was found in a frame callback, before painting. The timer lets that frame finish
    // first.
    await new Promise((resolve) => setTimeout(resolve))
    return performance.now() - start
  })
}

/** The floating card and the captions beside a call: how far behind the main window their words are, and what they cost. */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { buildWindowWav, SAMPLING_RATE } from '@node/speech/window-wav'
import { SECOND } from '@shared/time/durations'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { removeFolder } from '@test/fixtures/remove-folder'
import { startVirtualDisplay, type VirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'
import { signIn } from '@test/journeys/support/account-steps'
import { loadPageModules } from '@test/journeys/support/load-page-modules'
import { startMeeting } from '@test/journeys/support/meeting-steps'
import { RunningApp } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import { type Figure, median, percentile } from './figures'
import { busySecondsBesideEngine } from './live-meeting'

const WORDS = 60
/** Quick speech: 180 words a minute. */
const WORD_EVERY_MS = 333
const ROUNDS = 3
const MEASURED_MS = 12 * SECOND
const HISS_SEC = 300
/** Where the card first shows, on a screen of 1600 by 1000. */
const CARD_PLACE = { x: 1500, y: 40 }

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const stops: (() => Promise<unknown>)[] = [() => removeFolder(home)]
  try {
    const hiss = Int16Array.from({ length: HISS_SEC * SAMPLING_RATE }, () => (Math.random() - 0.5) * 400)
    writeFileSync(join(home, 'hiss.wav'), buildWindowWav(hiss))
    const display = await startVirtualDisplay()
    stops.unshift(display.stop)
    const cloud = await TestCloud.create(join(home, 'cloud'))
    stops.unshift(() => cloud.stop())
    const args = [`--fake-microphone=${join(home, 'hiss.wav')}`]
    const app = new RunningApp({ home, apiUrl: cloud.url, controlled: true, args, display })
    stops.unshift(() => app.dispose())
    const page = await app.mainPage()
    await signIn(page, await cloud.createAccount())
    await startMeeting(page, { engine: 'cloud' })
    await loadPageModules(page)
    return await measure(app, page, display)
  } finally {
    for (const stop of stops) await stop()
  }
}

async function measure(app: RunningApp, page: Page, display: VirtualDisplay): Promise<Figure[]> {
  await page.evaluate(speak, { count: 3, everyMs: WORD_EVERY_MS })
  await openWindows(page)
  const card = await app.findPage(isCard)
  const captions = await app.findPage((url) => url.includes('#/live-captions'))
  // Its words show under the mouse, which has to move there.
  const mark = card.getByRole('button', { name: 'Mark' })
  let step = 0
  await waitUntil('the large card', async () => {
    await display.run('xdotool', 'mousemove', `${CARD_PLACE.x + (step++ % 5)}`, `${CARD_PLACE.y}`)
    return mark.isVisible()
  })

  const pages = [page, card, captions]
  const seen = await Promise.all(pages.map((each) => each.evaluateHandle(watchWords)))
  await page.evaluate(speak, { count: WORDS, everyMs: WORD_EVERY_MS })
  await delay(SECOND)
  const [main = {}, inCard = {}, inCaptions = {}] = await Promise.all(
    seen.map((each) =>
      each.evaluate(({ times, observer }) => {
        observer.disconnect()
        return times
      }),
    ),
  )

  await display.run('xdotool', 'mousemove', '800', '400')
  await mark.waitFor({ state: 'detached' })
  const withBoth: Cores[] = []
  const without: Cores[] = []
  for (let round = 0; round < ROUNDS; round++) {
    withBoth.push(await coresWhileSpeaking(app))
    await closeWindows(app)
    without.push(await coresWhileSpeaking(app))
    await openWindows(await app.findPage(isRecording))
  }
  const costs = [...(withBoth[0]?.keys() ?? [])].map((kind) => {
    const coresOf = (rounds: Cores[]) => median(rounds.map((cores) => cores.get(kind) ?? 0))
    return { kind, percent: 100 * (coresOf(withBoth) - coresOf(without)) }
  })
  return [
    ...Object.entries({ card: inCard, captions: inCaptions }).map(([name, times]) => ({
      name: `from a word in the main window to the ${name}, 19 of 20`,
      value: percentile(delays(main, times), 0.95),
      unit: 'ms',
      atMost: 100,
      detail: `${median(delays(main, times)).toFixed(0)} ms at the median`,
    })),
    // Nearly all of it is the captions. Each word takes their page 9 ms, of which 4 are our code, and the browser's other
    // threads as long again to draw it.
    {
      name: 'card and captions while somebody speaks',
      value: costs.reduce((sum, { percent }) => sum + percent, 0),
      unit: '% of a core',
      atMost: 6.5,
      detail: costs.map(({ kind, percent }) => `${kind} ${percent.toFixed(1)}`).join(', '),
    },
  ]
}

/** A word that never came counts as the worst. Those that stood there before count not at all. */
function delays(main: Record<string, number>, times: Record<string, number>): number[] {
  const watched = Object.entries(main).filter(([, at]) => at > 0)
  return watched.map(([word, at]) => (times[word] ?? Number.POSITIVE_INFINITY) - at)
}

/** The card shows while the main window is minimised. */
async function openWindows(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { open } = await desktopAPI.liveCaptions.getState()
    if (!open) await desktopAPI.liveCaptions.toggle()
    // A dismissed card comes back with the next time that the window is away.
    await desktopAPI.recording.focusOwner()
    await desktopAPI.window.minimize()
  })
  await delay(3 * SECOND)
}

async function closeWindows(app: RunningApp): Promise<void> {
  const card = await app.findPage(isCard)
  await card.evaluate(() => desktopAPI.flowOverlays.dismiss())
  const page = await app.findPage(isRecording)
  await page.evaluate(() => desktopAPI.liveCaptions.toggle())
  await delay(SECOND)
}

const isCard = (url: string) => url.includes('#/floating-recorder')
const isRecording = (url: string) => url.includes('#/record')

/** By kind of process. */
type Cores = Map<string, number>

/** Without the inspector, which would be told of every message and take as much as the windows themselves. */
async function coresWhileSpeaking(app: RunningApp): Promise<Cores> {
  const page = await app.findPage(isRecording)
  const count = Math.ceil((MEASURED_MS + 3 * SECOND) / WORD_EVERY_MS)
  // It goes on in the page.
  page.evaluate(speak, { count, everyMs: WORD_EVERY_MS }).catch(() => {})
  await delay(SECOND)
  await page.context().browser()?.close()

  const [start, before] = [performance.now(), busySecondsBesideEngine(app.process.pid)]
  await delay(MEASURED_MS)
  const tookSec = (performance.now() - start) / SECOND
  const after = busySecondsBesideEngine(app.process.pid)
  return new Map([...after].map(([kind, busy]) => [kind, (busy - (before.get(kind) ?? 0)) / tookSec]))
}

/** Runs in the page. Hands on words as a recorder does; every tenth of them ends a turn. */
async function speak({ count, everyMs }: { count: number; everyMs: number }): Promise<void> {
  const { createCaptureState, feedLiveCaptions, useMeetingStore } = pageModules
  for (let spoken = 0; spoken < count; spoken++) {
    const { transcriptTurns } = useMeetingStore.getState()
    const last = transcriptTurns.at(-1)
    const word = `w${Math.round(performance.now() / 10)}x`
    const continues = last && last.text.split(' ').length < 10
    const order = continues ? transcriptTurns.length - 1 : transcriptTurns.length
    const turn = {
      text: continues ? `${last.text} ${word}` : word,
      speaker: order % 2 ? 'A' : 'B',
      startMs: order * 2500,
      endMs: order * 2500 + 2400,
      turnOrder: order,
      lineId: `line-${order}`,
      isFinal: true,
    }
    const turns = [...transcriptTurns.slice(0, order), turn]
    useMeetingStore.setState({ transcriptTurns: turns })
    const segments = turns.map(({ startMs, endMs, ...each }) => ({
      ...each,
      start: startMs,
      end: endMs,
      isFormatted: true,
    }))
    feedLiveCaptions('local-99', { ...createCaptureState(), status: 'recording', segments })
    await new Promise((resolve) => setTimeout(resolve, everyMs))
  }
}

/** Runs in each window: when each word first stood in its document, since the epoch. */
function watchWords() {
  const times: Record<string, number> = {}
  const look = () => {
    for (const word of document.body.textContent?.match(/w\d+x/g) ?? []) times[word] ??= Date.now()
  }
  look()
  for (const word of Object.keys(times)) times[word] = 0
  const observer = new MutationObserver(look)
  observer.observe(document.body, { subtree: true, childList: true, characterData: true })
  return { times, observer }
}

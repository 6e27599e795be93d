/** How soon a meeting records after Start, and what its sound costs the audio thread. Both sources are recorded. */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { findBrowser } from '@node/browser/find-browser'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { speech } from '@test/fixtures/engines'
import { runPulseAudio, type SoundServer } from '@test/fixtures/pulseaudio'
import { makeReady, READY_MODELS } from '@test/fixtures/ready-models'
import { removeFolder } from '@test/fixtures/remove-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { signIn } from '@test/journeys/support/account-steps'
import { loadPageModules } from '@test/journeys/support/load-page-modules'
import { openStartScreen, startButton } from '@test/journeys/support/meeting-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import { chromium, type Page } from 'playwright-core'
import { type Figure, median, percentile } from './figures'

const ROUNDS = 5
/** The window of the microphone check, which only a cloud meeting has. */
const CHECK_MS = 1000
const LOAD_READINGS = 80

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const stops: (() => Promise<unknown>)[] = [() => removeFolder(home)]
  try {
    const sound = await runPulseAudio(home, (stop) => stops.unshift(stop))
    sound.microphone.addRoomNoise()
    const cloud = await TestCloud.create(join(home, 'cloud'))
    stops.unshift(() => cloud.stop())
    prepareComputer(userDataDirOf(home))
    const app = new RunningApp({ home, apiUrl: cloud.url, env: sound.env, controlled: true })
    stops.unshift(() => app.dispose())
    const page = await app.mainPage()
    await signIn(page, await cloud.createAccount())
    await loadPageModules(page)
    await page.addLocatorHandler(page.locator('[data-ai-consent]'), () => page.keyboard.press('Escape'))

    const bare = await timeBareOpening(home, sound)
    return [...(await measureStarts(page, bare)), await measureAudioThread(page, sound)]
  } finally {
    for (const stop of stops) await stop()
  }
}

function prepareComputer(userDataDir: string): void {
  mkdirSync(userDataDir)
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  makeReady(db, userDataDir, { llm: null, embedding: null })
  db.close()
}

interface BareOpening {
  microphoneMs: number
  /** With a second input, as a meeting has it for the computer's sound. */
  bothMs: number
}

/** The same browser with an empty page, until its inputs are open and a context runs. */
async function timeBareOpening(home: string, sound: SoundServer): Promise<BareOpening> {
  const file = join(home, 'empty.html')
  writeFileSync(file, '')
  const browser = await chromium.launch({
    executablePath: findBrowser('linux', process.env),
    env: { HOME: home, ...sound.env },
    args: ['--use-fake-ui-for-media-stream', '--autoplay-policy=no-user-gesture-required'],
    ignoreDefaultArgs: ['--mute-audio'],
  })
  const second = await sound.addMicrophone('Second input')
  try {
    const page = await browser.newPage()
    const timeWith = async (inputCount: number) => {
      const times: number[] = []
      for (let round = 0; round < ROUNDS; round++) {
        await page.goto(pathToFileURL(file).href)
        times.push(await page.evaluate(openInputsAndContext, inputCount))
      }
      return median(times)
    }
    return { microphoneMs: await timeWith(1), bothMs: await timeWith(2) }
  } finally {
    await browser.close()
    await second.unplug()
  }
}

/** Runs in the page. */
async function openInputsAndContext(count: number): Promise<number> {
  const { mediaDevices } = navigator
  // The browser names its inputs only to a page that has opened one.
  for (const track of (await mediaDevices.getUserMedia({ audio: true })).getTracks()) track.stop()
  const inputs = (await mediaDevices.enumerateDevices()).filter(
    ({ kind, deviceId }) => kind === 'audioinput' && deviceId !== 'default',
  )
  if (inputs.length < count) throw new Error(`The bare page has ${inputs.length} inputs in place of ${count}`)

  const startedAt = performance.now()
  const opening = inputs
    .slice(0, count)
    .map(({ deviceId }) => mediaDevices.getUserMedia({ audio: { deviceId: { exact: deviceId } } }))
  const context = new AudioContext({ sampleRate: 48_000 })
  for (const stream of await Promise.all(opening)) {
    context.createMediaStreamSource(stream).connect(context.createAnalyser())
  }
  await context.resume()
  return performance.now() - startedAt
}

async function measureStarts(page: Page, { microphoneMs, bothMs }: BareOpening): Promise<Figure[]> {
  const [local, cloud] = [await timeStarts(page, 'This computer'), await timeStarts(page, 'Cloud')]
  const againstBare = (name: string, times: typeof local, checkMs: number): Figure => {
    const ours = median(times.map(({ recordingMs }) => recordingMs))
    const devices = median(times.map(({ devicesMs }) => devicesMs)).toFixed(0)
    const shown = median(times.map(({ shownMs }) => shownMs)).toFixed(0)
    const detail = `${ours.toFixed(0)} ms, of them ${checkMs} for the check; devices open at ${devices}, page drawn at ${shown}; a bare page ${bothMs.toFixed(0)} ms, and ${microphoneMs.toFixed(0)} with the microphone alone`
    // Of 100 ms, 20 pass until the main process has allowed the start, and 15 from the open microphone until its backup is on
    // the disk. In between the microphone takes twice as long as in a bare page, which creates no meeting meanwhile.
    return {
      name: `from Start to recording, ${name}`,
      value: (ours - checkMs) / bothMs,
      unit: '×',
      atMost: 2.5,
      detail,
    }
  }
  const afterCheckMs = median(cloud.map(({ recordingMs, checkedMs }) => recordingMs - checkedMs))
  return [
    againstBare('on this computer', local, 0),
    againstBare('in the cloud', cloud, CHECK_MS),
    { name: 'from the end of the microphone check to capture', value: afterCheckMs, unit: 'ms', atMost: 1000 },
  ]
}

async function timeStarts(page: Page, engine: 'Cloud' | 'This computer') {
  const times = []
  for (let round = 0; round < ROUNDS; round++) {
    await openStartScreen(page)
    await page.getByRole('radio', { name: new RegExp(`^${engine}`) }).click()
    if (engine !== 'Cloud') {
      await page.evaluate((sttModelId) => desktopAPI.offline.streaming.prewarm({ sttModelId }), READY_MODELS.sttModelId)
    }
    // The person reads the screen, and the engine comes to rest.
    await delay(1500)
    times.push(await startButton(page).evaluate(clickAndTime))
    await stopMeeting(page)
  }
  return times
}

/** Runs in the page. The check ends by closing an audio context of its own. */
async function clickAndTime(button: HTMLElement) {
  const { close } = AudioContext.prototype
  const managers = [pageModules.recordingManager, pageModules.offlineRecordingManager]
  const { useMeetingStore } = pageModules
  const startedAt = performance.now()
  let checkedMs = Number.NaN
  let devicesMs = 0
  let recordingMs = 0
  // At once, where the loop below comes after the page has been drawn.
  const stopListening = useMeetingStore.subscribe(({ awaitingCapture, status }) => {
    if (status === 'recording' && !awaitingCapture) recordingMs ||= performance.now() - startedAt
  })
  AudioContext.prototype.close = function () {
    checkedMs = performance.now() - startedAt
    return close.call(this)
  }
  button.click()
  while (!recordingMs) {
    if (!managers.some((manager) => manager.getCaptureGraph())) devicesMs = performance.now() - startedAt
    if (performance.now() - startedAt > 30_000) throw new Error('The meeting did not start')
    await new Promise((resolve) => setTimeout(resolve, 2))
  }
  stopListening()
  AudioContext.prototype.close = close
  return { recordingMs, shownMs: performance.now() - startedAt, checkedMs, devicesMs }
}

async function stopMeeting(page: Page): Promise<void> {
  // A meeting without any sound would ask what to do with it.
  await delay(1000)
  await page.getByRole('button', { name: /^Stop/ }).first().click()
  const readStatus = () => page.evaluate(() => pageModules.useMeetingStore.getState().status)
  const hasEnded = async () => ['idle', 'completed', 'error'].includes(await readStatus())
  await waitUntil('the end of the meeting', hasEnded, 60_000)
  await page.locator('[data-nav=home]').click()
}

/**
 * By the browser's own figure, with a far side that talks, which is when the echo canceller works. One reading in ten says
 * nothing: about once a second the sound server asks for two buffers in a row, and the work on the second then counts
 * against the few milliseconds since the first.
 */
async function measureAudioThread(page: Page, sound: SoundServer): Promise<Figure> {
  const graph = await page.evaluateHandle(async () => {
    const opened = await pageModules.openCaptureGraph({ source: 'both' })
    if (opened.echo !== 'on') throw new Error('The echo canceller does not run')
    opened.setPaused(false)
    return opened
  })
  const devTools = await page.context().newCDPSession(page)
  let contextId = ''
  devTools.on('WebAudio.contextCreated', ({ context }) => {
    if (context.contextState !== 'closed' && context.sampleRate === 48_000) contextId = context.contextId
  })
  await devTools.send('WebAudio.enable')
  void sound.speakers.play(speech.meeting.path)

  const loads: number[] = []
  while (loads.length < LOAD_READINGS) {
    await delay(100)
    loads.push(100 * (await devTools.send('WebAudio.getRealtimeData', { contextId })).realtimeData.renderCapacity)
  }
  await graph.evaluate((opened) => opened.close())
  const detail = `median ${median(loads).toFixed(0)}`
  return {
    name: "share of the audio thread's budget, 3 of 4",
    value: percentile(loads, 0.75),
    unit: '%',
    atMost: 15,
    detail,
  }
}

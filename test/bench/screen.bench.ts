/**
 * A screen with moving text is recorded with its sound for five minutes: by the application, and for the comparison
 * by an empty page of the same browser.
 */
import { execFile, execFileSync } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { findBrowser } from '@node/browser/find-browser'
import type { ScreenRecorder } from '@renderer/lib/screen/recorder/types'
import { MINUTE, type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { CAPTURED_SCREEN_NAME } from '@shell/browser/switches'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { runPulseAudio, type SoundServer } from '@test/fixtures/pulseaudio'
import { removeFolder } from '@test/fixtures/remove-folder'
import { startVirtualDisplay, type VirtualDisplay } from '@test/fixtures/virtual-display'
import { signIn } from '@test/journeys/support/account-steps'
import { loadPageModules } from '@test/journeys/support/load-page-modules'
import { RunningApp } from '@test/journeys/support/running-app'
import { chromium, type Page } from 'playwright-core'
import { type Figure, median, time } from './figures'
import { busySecondsBesideEngine } from './live-meeting'
import { memoryOfTree } from './process-memory'

const LENGTH_MS: Milliseconds = 5 * MINUTE
/** The comparison needs no drift and no growth. */
const BARE_LENGTH_MS: Milliseconds = MINUTE
/**
 * What the recording sets up at its start should not count as growth, so the memory is first read
 * after this time.
 */
const SETTLING_MS: Milliseconds = 15 * SECOND
const SIZE = { width: 1920, height: 1080 }
/**
 * The window manager finds the window by this title, so the page's title and the call of wmctrl
 * must agree.
 */
const STAGE_TITLE = 'Stage'
/** A browser plays a film by the clock of the device that its sound came from, so one that is fast would count as drift. */
const EXACT_CLOCK_HZ = 50_000
/** Of the flashes and beeps at either end: on a busy computer single frames come a tenth of a second late. */
const COMPARED_SHARE = 1 / 4

/**
 * Exists in the page alone, where recordHere puts it on the global object. The declaration lets a
 * function that is sent there name it.
 */
declare const recorder: ScreenRecorder

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  // Gone through from front to back at the end. Whatever starts later is put in front, so it stops
  // before the things it relies on, and the folder is removed last. If a start fails, the list
  // holds just what was already running.
  const stops: (() => Promise<unknown>)[] = [() => removeFolder(home)]
  try {
    const display = await startVirtualDisplay({ size: `${SIZE.width}x${SIZE.height}` })
    stops.unshift(display.stop)
    const sound = await runPulseAudio(home, (stop) => stops.unshift(stop), EXACT_CLOCK_HZ)
    const cloud = await TestCloud.create(join(home, 'cloud'))
    stops.unshift(() => cloud.stop())
    const app = new RunningApp({ home, apiUrl: cloud.url, env: sound.env, controlled: true, display })
    stops.unshift(() => app.dispose())
    const page = await app.mainPage()
    await signIn(page, await cloud.createAccount())
    await loadPageModules(page)
    const stage = await openBrowser({ home, display, sound, name: 'stage', args: [] })
    stops.unshift(stage.close)
    await fillScreen(stage.page)
    await stage.page.setContent(STAGE)

    // The two recordings follow each other, so neither takes processor time from the other's
    // encoder. The stage stays open for both, and they film the same picture.
    const ours = await recordHere(app, page, display)
    const bare = await recordBare(home, display, sound)
    // Copies the streams without encoding them again, so it shows what writing a film of this size
    // costs on this computer.
    const copyMs = await time(() =>
      promisify(execFile)('ffmpeg', ['-v', 'error', '-i', ours.film, '-c', 'copy', join(home, 'copy.webm')]),
    )
    const lags = measureLags(ours.film)
    // Five minutes with a flash every two seconds give about 150 lags. A quarter is 37, so the
    // median of the first 37 is set against that of the last 37.
    const compared = Math.floor(lags.length * COMPARED_SHARE)
    const [first, last] = [median(lags.slice(0, compared)), median(lags.slice(-compared))]
    // Divided by the length, because the films last five minutes and one.
    const [frames, bareFrames] = [countFrames(ours.film) / ours.seconds, countFrames(bare.film) / bare.seconds]
    return [
      {
        name: 'frames, against a bare page',
        value: frames / bareFrames,
        unit: '×',
        atLeast: 0.9,
        detail: `${frames.toFixed(1)} a second, the bare page ${bareFrames.toFixed(1)}`,
      },
      {
        name: 'processor time, against a bare page',
        value: ours.cores / bare.cores,
        unit: '×',
        atMost: 1.2,
        detail: `${ours.cores.toFixed(2)} cores, the bare page ${bare.cores.toFixed(2)}`,
      },
      {
        name: 'drift of the sound from start to end',
        value: Math.abs(last - first),
        unit: 'ms',
        atMost: 40,
        detail: `it comes ${first} ms after the picture at first, ${last} ms in the end`,
      },
      { name: 'growth of the memory', value: ours.growthMb, unit: 'MB', atMost: 100 },
      // 150 ms until the last picture is encoded, up to 100 to close the microphone and the browser's audio, and up to 200
      // until ffmpeg, which has copied the film meanwhile, has ended and all is safe on the disk.
      {
        name: 'from Stop to a film that seeks, against a bare copy',
        value: ours.stopMs / copyMs,
        unit: '×',
        atMost: 2,
        detail: `${ours.stopMs.toFixed(0)} ms, the copy ${copyMs.toFixed(0)}`,
      },
    ]
  } finally {
    for (const stop of stops) await stop()
  }
}

/** The browser's switch for it holds only for its first window. */
async function fillScreen(page: Page): Promise<void> {
  // No window is named in the next call: the session belongs to this page, so the answer is the
  // page's own window.
  const session = await page.context().newCDPSession(page)
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'fullscreen' } })
}

/**
 * Records with the application and returns the film with its costs. The length of the measurement
 * decides how long the recording runs, as the stop follows right after it.
 */
async function recordHere(app: RunningApp, page: Page, display: VirtualDisplay) {
  await page.evaluate(async () => {
    const screen = pageModules.createScreenRecorder()
    Object.assign(globalThis, { recorder: screen })
    const options = { frameRate: 30, resolution: '1080p', microphone: true, systemAudio: true } as const
    await screen.start({ sourceId: 'screen:0:0', displayId: '', ...options })
  })
  // From now on nothing covers it, also when a browser raises its own window later.
  await display.run('wmctrl', '-r', STAGE_TITLE, '-b', 'add,above')
  // Not awaited yet, so that the memory can be read while the processor time is being measured.
  const measuring = measureCores(app.process.pid, LENGTH_MS)
  await delay(SETTLING_MS)
  const memoryBefore = memoryOfTree(app.process.pid)
  const cores = await measuring
  // Read before the stop, so that both readings show a running recording and the work of finishing
  // the film is in neither.
  const growthMb = memoryOfTree(app.process.pid) - memoryBefore
  let film = ''
  let seconds: Seconds = 0
  // time returns nothing but the duration, so the path and the length of the film leave through
  // the variables above.
  const stopMs = await time(async () => {
    const session = await page.evaluate(() => pageModules.finalizeScreenRecording(recorder))
    film = session.mp4Path ?? ''
    seconds = session.duration
  })
  return { film, seconds, cores, growthMb, stopMs }
}

async function recordBare(home: string, display: VirtualDisplay, sound: SoundServer) {
  // Chooses the screen without the dialog, which nobody is there to answer.
  const args = [`--auto-select-desktop-capture-source=${CAPTURED_SCREEN_NAME}`]
  const browser = await openBrowser({ home, display, sound, name: 'bare', args })
  try {
    // Set up before the recording, so that the download at its end cannot be missed. The wait
    // spans the whole minute of recording, for which Playwright's usual 30 seconds would be too
    // short.
    const downloading = browser.page.waitForEvent('download', { timeout: 2 * BARE_LENGTH_MS })
    const recording = browser.page.evaluate(recordInPage, BARE_LENGTH_MS)
    await delay(SECOND)
    // Leaves out a second at either end: of 60 seconds it measures 58, without the start of the
    // capture and the making of the file.
    const cores = await measureCores(browser.pid, BARE_LENGTH_MS - 2 * SECOND)
    await recording
    const film = join(home, 'bare.webm')
    await (await downloading).saveAs(film)
    return { film, cores, seconds: BARE_LENGTH_MS / SECOND }
  } finally {
    await browser.close()
  }
}

/** Runs in the page. */
async function recordInPage(lengthMs: number): Promise<void> {
  const { mediaDevices } = navigator
  const video = { frameRate: { ideal: 30, max: 30 } }
  const [picture, sound] = [
    await mediaDevices.getDisplayMedia({ video, audio: false }),
    await mediaDevices.getUserMedia({ audio: true }),
  ]
  const stream = new MediaStream([...picture.getTracks(), ...sound.getTracks()])
  const recorder = new MediaRecorder(stream, { mimeType: 'video/webm;codecs=vp9,opus', videoBitsPerSecond: 5_000_000 })
  const slices: Blob[] = []
  recorder.ondataavailable = ({ data }) => void slices.push(data)
  recorder.start(1000)
  await new Promise((resolve) => setTimeout(resolve, lengthMs))
  // The last slice is delivered before the stop event, so after this wait the list is complete.
  await new Promise((resolve) => {
    recorder.onstop = resolve
    recorder.stop()
  })
  // The recorder's stop leaves the tracks running, and with them the capture of screen and
  // microphone.
  for (const track of stream.getTracks()) track.stop()
  const link = Object.assign(document.createElement('a'), { download: 'bare.webm' })
  link.href = URL.createObjectURL(new Blob(slices))
  // Starts the download that recordBare waits for.
  link.click()
}

async function openBrowser(options: {
  home: string
  display: VirtualDisplay
  sound: SoundServer
  name: string
  args: string[]
}) {
  const { home, display, sound, name, args } = options
  // Launched as a server because that gives access to the process, whose id measureCores needs.
  const server = await chromium.launchServer({
    executablePath: findBrowser('linux', process.env),
    headless: false,
    env: { HOME: home, LANG: 'en_US.UTF-8', DISPLAY: display.name, ...sound.env },
    args: ['--autoplay-policy=no-user-gesture-required', ...args],
    ignoreDefaultArgs: ['--mute-audio', '--hide-scrollbars'],
  })
  const browser = await chromium.connect(server.wsEndpoint())
  // Without a fixed viewport the page follows the size of its window, so the stage fills the whole
  // screen once the window does.
  const page = await browser.newPage({ viewport: null, permissions: ['microphone'] })
  const file = join(home, `${name}.html`)
  writeFileSync(file, `<title>${name}</title>`)
  await page.goto(pathToFileURL(file).href)
  return { page, pid: server.process().pid, close: () => server.close() }
}

/**
 * Gives the average number of busy cores: 90 busy seconds within 300 are 0.3.
 */
async function measureCores(pid: number | undefined, lengthMs: Milliseconds): Promise<number> {
  const readBusy = () => [...busySecondsBesideEngine(pid).values()].reduce((sum, seconds) => sum + seconds, 0)
  const before = readBusy()
  // On a busy computer the timer may fire late, so the division uses the time that really passed,
  // not the one asked for.
  const tookMs = await time(() => delay(lengthMs))
  return (readBusy() - before) / (tookMs / SECOND)
}

function countFrames(film: string): number {
  const args = ['-v', 'error', '-select_streams', 'v', '-count_packets', '-show_entries', 'stream=nb_read_packets']
  // Counts the packets without decoding them, which is much quicker for a long film. parseInt
  // ignores what follows the number, such as the line break.
  return Number.parseInt(execFileSync('ffprobe', [...args, '-of', 'csv=p=0', film], { encoding: 'utf8' }), 10)
}

/**
 * How much later than each flash its beep comes. The sound is read as the browser plays it: without a break, whatever
 * times the recorder wrote to its packets. They swing by a twentieth of a second.
 */
function measureLags(film: string): Milliseconds[] {
  const decode = (...args: string[]) =>
    execFileSync('ffmpeg', ['-v', 'error', '-i', film, ...args, '-'], { maxBuffer: 2 ** 30 })
  // Takes a square of 100 pixels that lies within the stage's corner of 160 and averages it to a
  // single one. At 100 pictures a second, every byte of the output stands for 10 ms. Starting at 0
  // keeps its clock in step with that of the sound.
  const corner = 'crop=100:100:20:20,scale=1:1,fps=100:start_time=0'
  const brightness = decode('-vf', corner, '-pix_fmt', 'gray', '-f', 'rawvideo')
  const sound = decode(
    '-af',
    'aresample=async=1:min_hard_comp=3600:first_pts=0',
    '-ac',
    '1',
    '-ar',
    '16000',
    '-f',
    's16le',
  )
  // A Buffer may begin in the middle of a larger block of memory, so its offset is passed on. Each
  // sample takes two bytes.
  const samples = new Int16Array(sound.buffer, sound.byteOffset, sound.length / 2)
  // 160 of 16,000 samples a second are 10 ms, the same step as for the brightness, so equal
  // positions mean equal times. The loudest sample stands for its step, and an incomplete step at
  // the end is dropped.
  const loudness = Array.from({ length: Math.floor(samples.length / 160) }, (_, at) =>
    samples.subarray(160 * at, 160 * (at + 1)).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0),
  )
  // 128 is the middle between black and white. For the beeps, the limit of 1000 out of 32,767
  // passes over faint noise.
  const flashes = findOnsets([...brightness].map((level) => level > 128))
  const beeps = findOnsets(loudness.map((level) => level > 1000))
  return flashes.flatMap((flash) => {
    // Flashes are 2,000 ms apart, so a beep less than 900 ms away can belong to one flash only.
    // For a flash at 4,000 with beeps at 2,050 and 4,050, the differences are -1,950 and 50, and
    // 50 is taken. A flash without a beep adds nothing.
    const lag = beeps.map((beep) => beep - flash).find((each) => Math.abs(each) < 900)
    return lag ?? []
  })
}

/** In milliseconds, of a state that is read every 10. Half a second of quiet comes before each. */
function findOnsets(isOn: boolean[]): Milliseconds[] {
  // Lets the very first step that is on count as an onset.
  let lastOn = -Infinity
  return isOn.flatMap((each, at) => {
    if (!each) return []
    // If the last step that was on is 60, then 110 is still too close, but 111 is an onset and
    // gives 1,110 ms.
    const isOnset = at - lastOn > 50
    // Moves on with every step that is on, not just with onsets. A beep of half a second thus
    // counts once, even with short gaps in it.
    lastOn = at
    return isOnset ? 10 * at : []
  })
}

/** Text that scrolls, and every two seconds a white corner with a beep. */
const STAGE = `<!doctype html><title>${STAGE_TITLE}</title>
<style>
  body { margin: 0; overflow: hidden; font: 20px sans-serif; background: #fff }
  #text { animation: up 60s linear infinite; padding-left: 200px }
  #corner { position: fixed; left: 0; top: 0; width: 160px; height: 160px; background: #000 }
  @keyframes up { to { transform: translateY(-100%) } }
</style>
<div id="text"></div><div id="corner"></div>
<script>
  document.querySelector('#text').innerHTML = Array.from({ length: 400 }, (_, line) =>
    '<p>' + line + ' ' + 'What a screen shows is mostly text. '.repeat(4) + '</p>').join('')
  const corner = document.querySelector('#corner')
  const audio = new AudioContext()
  setInterval(() => {
    const tone = new OscillatorNode(audio, { frequency: 1000 })
    tone.connect(audio.destination)
    tone.start()
    tone.stop(audio.currentTime + 0.5)
    corner.style.background = '#fff'
    setTimeout(() => { corner.style.background = '#000' }, 500)
  }, 2000)
</script>`

/**
 * What four hours of a meeting on this computer leave in memory, with the meeting on screen. The sound is added to the
 * real capture graph as fast as the engine takes it, and the engine answers at once.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { WAV_HEADER_BYTES, wavHeader } from '@shared/audio/wav'
import { SECOND } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { removeFolder } from '@test/fixtures/remove-folder'
import { signIn } from '@test/journeys/support/account-steps'
import { loadPageModules } from '@test/journeys/support/load-page-modules'
import { startMeeting } from '@test/journeys/support/meeting-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import { type Figure, time } from './figures'
import { prepareComputer } from './live-meeting'
import { inspectPage, readHeapBytes, readThreadTime } from './page-use'
import { memoryOf } from './process-memory'

const HOUR_SEC = 3600
const MEETING_SEC = 4 * HOUR_SEC
/**
 * 16,000 samples a second of two bytes each.
 */
const BYTES_PER_SECOND = 32_000
const MB = 2 ** 20

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(home, 'cloud'))
  prepareComputer(userDataDirOf(home))
  // Comes after `prepareComputer`: `writeFileSync` creates no folders, so `bin` must be there
  // already.
  writeFileSync(join(userDataDirOf(home), 'bin/whisper-server'), INSTANT_SERVER)
  const args = [`--fake-microphone=${writeSilence(home)}`]
  // `--expose-gc` gives the main process a `gc` function. Garbage can then be collected before its
  // memory is read.
  const app = new RunningApp({ home, apiUrl: cloud.url, controlled: true, args, env: { NODE_OPTIONS: '--expose-gc' } })
  try {
    const page = await app.mainPage()
    await signIn(page, await cloud.createAccount())
    // Without a graphics card the header's glow would take most of the time.
    await page.emulateMedia({ reducedMotion: 'reduce' })
    await loadPageModules(page)
    await startMeeting(page, { engine: 'local' })
    // `feed` needs a capture graph and throws without one, so the meeting must really record by
    // now.
    await page.waitForFunction(() => pageModules.offlineRecordingManager.getState().status === 'recording')
    return await measure(app, page)
  } finally {
    await app.dispose()
    await cloud.stop()
    await removeFolder(home)
  }
}

async function measure(app: RunningApp, page: Page): Promise<Figure[]> {
  // The first readings are taken with the meeting already running. What the application and the
  // start of a meeting need is therefore not counted as growth.
  const devTools = await inspectPage(page)
  const heapBefore = await readHeapBytes(devTools)
  const mainBefore = await readMainMemory(app)
  await app.control.startLoadMeter()
  const hourCosts: number[] = []
  const feedingMs = await time(async () => {
    // Four calls of one hour each, with the thread time of the page read around each. A page that
    // slows down as the transcript grows shows in the last hour against the first.
    for (let start = 0; start < MEETING_SEC; start += HOUR_SEC) {
      const before = await readThreadTime(devTools)
      await page.evaluate(feed, { start, end: start + HOUR_SEC })
      hourCosts.push((await readThreadTime(devTools)) - before)
    }
  })
  // Stopped before `readMainMemory` collects the garbage, so `growthBytes` still has the peak of
  // the feeding.
  const { growthBytes } = await app.control.stopLoadMeter()
  const mainGrowth = (await readMainMemory(app)) - mainBefore
  const heapGrowth = (await readHeapBytes(devTools)) - heapBefore

  const { transcript, segments } = await page.evaluate(() => pageModules.offlineRecordingManager.getState())
  const backup = await page.evaluate(() => desktopAPI.audio.getBackupStatus())
  // From bytes back to seconds, without the header. A backup that is not open counts as 0 s and so
  // misses its limit.
  const backupSec = backup.isOpen ? (backup.sizeBytes - WAV_HEADER_BYTES) / BYTES_PER_SECOND : 0
  const words = transcript.split(' ').length
  // Of every ten seconds four frames are loud, with five runs each: 20 words. Four hours hold
  // 28,800 of them, and the limit of 14,400 asks for half.
  return [
    { name: 'growth of the page’s heap over four hours', value: heapGrowth / MB, unit: 'MB', atMost: 100 },
    {
      name: 'growth of the main process',
      value: mainGrowth,
      unit: 'MB',
      atMost: 100,
      detail: `${(growthBytes / MB).toFixed(0)} MB at its highest, with the garbage of the fast feeding`,
    },
    { name: 'sound in the backup', value: backupSec, unit: 's', atLeast: MEETING_SEC },
    { name: 'transcript', value: words, unit: 'words', atLeast: MEETING_SEC, detail: `${segments.length} lines` },
    {
      name: 'the page’s computing in the last hour, against the first',
      value: (hourCosts.at(-1) ?? 0) / (hourCosts[0] ?? 0),
      unit: '×',
      detail: `${hourCosts.map((ms) => ms.toFixed(0)).join(', ')} ms`,
    },
    { name: 'against real time', value: (MEETING_SEC * 1000) / feedingMs, unit: '×' },
  ]
}

/** In megabytes, without garbage. */
async function readMainMemory({ control, process }: RunningApp): Promise<number> {
  await control.collectGarbage()
  // What was freed goes back to the system in the background.
  await sleep(2 * SECOND)
  return memoryOf(process.pid)
}

/**
 * Runs in the page. Of every ten seconds eight are loud, in runs of 0.4 s whose level numbers them. A frame holds two
 * seconds: with the usual 100 ms the trips over the bridge alone would take several minutes.
 */
async function feed({ start, end }: TimeSpan): Promise<void> {
  // Playwright sends this function to the page as source, so no constant of this module can be
  // used in it. That is why the numbers are written out.
  const manager = pageModules.offlineRecordingManager
  const graph = manager.getCaptureGraph()
  if (!graph) throw new Error('Nothing records')
  // The microphone's own frames would fall between these.
  await graph.finish()
  // `Reflect.get` reaches `emit` by its name without the type check for it, and `bind` keeps the
  // graph as its `this`.
  const emit = Reflect.get(graph, 'emit').bind(graph)
  // How far the transcript reaches: the end of its last line, or 0 before the first.
  const heardUntilSec = () => manager.getState().segments.at(-1)?.end ?? 0

  let runs = 0
  for (let second = start; second < end; second += 2) {
    const samples = new Int16Array(32_000)
    // `fill` writes from `at` to the end, and each step overwrites the rest of the one before.
    // What stays is five runs of 6,400 samples, or 0.4 s: the first loud frame has the levels 3000
    // to 3004. Neighbouring runs must differ, since the server joins equal levels into one word. A
    // frame at a multiple of ten seconds stays silent.
    if (second % 10 > 0) for (let at = 0; at < samples.length; at += 6400) samples.fill(3000 + (runs++ % 5000), at)
    emit('frame', { samples, startMs: second * 1000 })
    // Holds the feeding back while the transcript is more than 120 s behind. Otherwise the waiting
    // sound would pile up and be measured as memory of the meeting.
    while (second - heardUntilSec() > 120) {
      // Without this check, a meeting that has ended would never catch up and the loop would wait
      // forever.
      if (manager.getState().status !== 'recording') throw new Error(manager.getState().error ?? 'It has ended')
      await new Promise((resolve) => setTimeout(resolve, 10))
    }
  }
}

/** A `whisper-server` that hears one word in each run of equal samples. */
const INSTANT_SERVER = `#!${process.execPath}
const port = process.argv[process.argv.indexOf('--port') + 1]
require('node:http').createServer(async (request, reply) => {
  if (request.url.endsWith('/health')) return reply.end('{"status":"ok"}')
  const form = Buffer.concat(await request.toArray())
  const data = form.indexOf('RIFF') + ${WAV_HEADER_BYTES}
  const words = []
  for (let at = 0; at < form.readUInt32LE(data - 4); at += ${BYTES_PER_SECOND / 10}) {
    const [level, start] = [form.readInt16LE(data + at), at / ${BYTES_PER_SECOND}]
    if (words.at(-1)?.word === ' w' + level) words.at(-1).end = start + 0.1
    else if (level > 0) words.push({ word: ' w' + level, start, end: start + 0.1 })
  }
  reply.end(JSON.stringify({ segments: words.map((word) => ({ text: word.word, end: word.end, words: [word] })) }))
}).listen(port, '127.0.0.1')
`

function writeSilence(folder: string): string {
  const file = join(folder, 'silence.wav')
  // The second argument is the size of the sound in bytes, here one second. It must match the
  // zeros that follow the header.
  const header = wavHeader({ sampleRate: 16_000, channels: 1, bitsPerSample: 16, blockAlign: 2 }, BYTES_PER_SECOND)
  writeFileSync(file, Buffer.concat([header, Buffer.alloc(BYTES_PER_SECOND)]))
  return file
}

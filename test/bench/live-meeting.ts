/** A meeting on this computer with real engine, microphone, computer sound and echo canceller, and its page on show. */
import { copyFileSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { upsertModelState } from '@main/database/models/model-states'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { MIN_CHUNK_SIZE } from '@main/offline/transcribe/live/session/preview-pace'
import { WarmWhisperServerTranscriber } from '@node/speech/server/warm-server'
import { sliceWav } from '@node/speech/wav-file'
import { LIVE_SPEAKER_MODEL_CAMPPLUS } from '@shared/live-speakers/params'
import { SILERO_ONNX } from '@shared/models/engine-files'
import { SECOND, type Seconds } from '@shared/time/durations'
import { childrenOf } from '@test/fixtures/child-processes'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { engine, speech, testModels } from '@test/fixtures/engines'
import { runPulseAudio, type SoundServer } from '@test/fixtures/pulseaudio'
import { makeReady } from '@test/fixtures/ready-models'
import { wordErrors, wordsOf } from '@test/fixtures/speech-scores'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'
import { signIn } from '@test/journeys/support/account-steps'
import { loadPageModules } from '@test/journeys/support/load-page-modules'
import { startMeeting } from '@test/journeys/support/meeting-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import { type Figure, median, time } from './figures'

/** Ends between two sentences. */
const PLAYED_SEC = 42.6
export const SPOKEN = speech.people.truth.segments.filter(({ end }) => end < PLAYED_SEC)
const TYPICAL_WINDOW_SEC = 10
const THREADS = 2
const CLOCK_TICKS_PER_SECOND = 100

declare global {
  /** In the page. */
  var committedText: { text: string; epochMs: number }[]
}

/** `at` counts from the start of the playback. */
interface TimedText {
  text: string
  at: Seconds
}

export async function measureLiveMeeting(home: string): Promise<Figure[]> {
  const bareSec = await timeBareDecode(join(home, 'window.wav'))
  const { commits, coresByKind } = await holdLiveMeeting(home)
  const { errors, words } = wordErrors(SPOKEN, commits)
  const firstSec = (commits[0]?.at ?? Infinity) - (SPOKEN[0]?.start ?? 0)
  return [
    {
      name: 'from a spoken word to its commit, at the median',
      value: median(commitDelays(commits)),
      unit: 's',
      atMost: Number((2 * MIN_CHUNK_SIZE + 2 * bareSec).toFixed(2)),
      detail: `two steps and two bare decodes of ${bareSec.toFixed(2)} s`,
    },
    { name: 'from the first word to the first commit', value: firstSec, unit: 's', atMost: 8 },
    { name: 'words right while live', value: 100 * (1 - errors / words), unit: '%', atLeast: 88 },
    // Ten times a second, two sources pass the echo canceller and go to the engine and into the backup on the disk.
    {
      name: 'all processes of a live meeting but the engine',
      value: coresByKind.reduce((sum, { cores }) => sum + cores, 0),
      unit: 'cores',
      atMost: 0.3,
      detail: coresByKind.map(({ kind, cores }) => `${kind} ${cores.toFixed(2)}`).join(', '),
    },
  ]
}

interface MeetingOptions {
  hasThreadLimit?: boolean
  /** The model that tells voices apart. Without it, lines get no letters. */
  voiceModel?: string
}

/** Launches the application in `home` for one meeting. */
export async function holdLiveMeeting(home: string, options: MeetingOptions = {}) {
  const stops: (() => Promise<unknown>)[] = []
  try {
    const sound = await runPulseAudio(home, (stop) => stops.unshift(stop))
    const cloud = await TestCloud.create(join(home, 'cloud'))
    stops.unshift(() => cloud.stop())
    prepareComputer(userDataDirOf(home), options)
    // Without a display, the browser draws the moving light with the processor.
    const display = await startVirtualDisplay()
    stops.unshift(() => display.stop())
    const app = new RunningApp({ home, display, apiUrl: cloud.url, env: sound.env, controlled: true })
    stops.unshift(() => app.dispose())
    await signIn(await app.mainPage(), await cloud.createAccount())
    await sliceWav(speech.people.path, 0, PLAYED_SEC, join(home, 'speech.wav'))
    return await recordMeeting(app, sound, join(home, 'speech.wav'))
  } finally {
    for (const stop of stops) await stop()
  }
}

export function prepareComputer(userDataDir: string, { hasThreadLimit = true, voiceModel }: MeetingOptions = {}): void {
  mkdirSync(userDataDir)
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  makeReady(db, userDataDir, { llm: null })
  writeSetting(db, 'cpu_threads_auto', hasThreadLimit ? 'false' : 'true')
  writeSetting(db, 'cpu_threads_manual', `${THREADS}`)
  writeSetting(db, 'local_live_preview', 'on')
  if (voiceModel) {
    copyFileSync(engine.sileroOnnx, join(userDataDir, 'bin', SILERO_ONNX.name))
    upsertModelState(db, { model_id: LIVE_SPEAKER_MODEL_CAMPPLUS, state: 'ready', file_path: voiceModel })
  }
  db.close()
}

async function timeBareDecode(window: string): Promise<Seconds> {
  await sliceWav(speech.people.path, 0, TYPICAL_WINDOW_SEC, window)
  const options = { serverPath: engine.whisperServer, fastGreedyDecode: true, threadCount: THREADS }
  const server = new WarmWhisperServerTranscriber(options)
  await server.load(testModels.whisperPeople)
  try {
    const decode = () => time(() => server.postInferenceVerboseJson(window, 'en'))
    return median([await decode(), await decode(), await decode()]) / SECOND
  } finally {
    await server.unload()
  }
}

async function recordMeeting(app: RunningApp, sound: SoundServer, wavFile: string) {
  const page = await app.mainPage()
  sound.microphone.addRoomNoise()
  await startMeeting(page, { engine: 'local' })
  await loadPageModules(page)
  const readStatus = () => page.evaluate(() => pageModules.offlineRecordingManager.getState().status)
  await waitUntil('the devices and the engine', async () => (await readStatus()) === 'recording')
  await page.evaluate(watchCommittedText)
  // While the driver is connected, the browser gives it a copy of all the sound that the page sends.
  await page.context().browser()?.close()

  const [startedAt, busyBefore] = [Date.now(), busySecondsBesideEngine(app.process.pid)]
  await sound.microphone.play(wavFile)
  const playedSec = (Date.now() - startedAt) / SECOND
  const coresByKind = [...busySecondsBesideEngine(app.process.pid)].map(([kind, busy]) => ({
    kind,
    cores: (busy - (busyBefore.get(kind) ?? 0)) / playedSec,
  }))

  const driven = await app.mainPage()
  await driven.getByRole('button', { name: /^Stop/ }).first().click()
  await waitUntil('the last words', () => app.log.includes(' dropped: '), 60_000)
  const commits = (await driven.evaluate(() => committedText)).map(({ text, epochMs }) => ({
    text,
    at: (epochMs - startedAt) / SECOND,
  }))
  return { commits, coresByKind }
}

/** Runs in the page. */
function watchCommittedText() {
  globalThis.committedText = []
  let shownLength = 0
  pageModules.useMeetingStore.subscribe(({ transcriptTurns }) => {
    const text = transcriptTurns.map((turn) => turn.text).join(' ')
    if (text.length <= shownLength) return
    committedText.push({ text: text.slice(shownLength), epochMs: Date.now() })
    shownLength = text.length
  })
}

/**
 * By the script, not by the engine's stamps. A sentence's words count as spread evenly over it. Infinity for a word that
 * a very busy computer was too slow for: only the check after Stop hears it.
 */
export function commitDelays(commits: TimedText[]): Seconds[] {
  const waiting = commits.flatMap((commit) => wordsOf([commit]).map((text) => ({ text, at: commit.at })))
  return SPOKEN.flatMap((sentence) =>
    wordsOf([sentence]).map((word, index, { length }) => {
      const spokenAt = sentence.start + ((sentence.end - sentence.start) * (index + 1)) / length
      const match = waiting.findIndex(({ text, at }) => text === word && at > spokenAt)
      return match === -1 ? Infinity : (waiting.splice(match, 1)[0]?.at ?? Infinity) - spokenAt
    }),
  )
}

/** The processor time of a process and its descendants by kind of process, without whisper's programs. */
export function busySecondsBesideEngine(
  pid: number | undefined,
  totals = new Map<string, Seconds>(),
): Map<string, Seconds> {
  try {
    const [, name = '', rest = ''] = readFileSync(`/proc/${pid}/stat`, 'utf8').match(/\((.*)\) (.*)/) ?? []
    if (name.startsWith('whisper-')) return totals
    const kind = readFileSync(`/proc/${pid}/cmdline`, 'utf8').match(/--type=([\w-]+)/)?.[1] ?? name
    const [user = 0, system = 0] = rest.split(' ').slice(11, 13).map(Number)
    totals.set(kind, (totals.get(kind) ?? 0) + (user + system) / CLOCK_TICKS_PER_SECOND)
    for (const child of childrenOf(pid)) busySecondsBesideEngine(child, totals)
  } catch {
    // It has ended meanwhile.
  }
  return totals
}

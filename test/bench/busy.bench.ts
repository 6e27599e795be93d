/** Local work while other programs want the cores, as a video call does, against the same work on the idle computer. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { makeLanguageModel } from '@test/data/scripts/language-models.mjs'
import { runBareFfmpeg } from '@test/fixtures/bare-engines'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { speech } from '@test/fixtures/engines'
import { makeReady, READY_LLM_ID, READY_MODELS } from '@test/fixtures/ready-models'
import { removeFolder } from '@test/fixtures/remove-folder'
import { signIn } from '@test/journeys/support/account-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import { type Figure, median, time } from './figures'
import { commitDelays, holdLiveMeeting } from './live-meeting'
import { storeTranscript } from './local-transcription'

const ROUNDS = 3
/**
 * With 8 cores the loads are 4 and 16 spinning threads.
 */
const CORES = availableParallelism()
/**
 * This very object is a key of the map in `compareLoads`; an equal copy would not find its
 * measurements.
 */
const IDLE = { busyCores: 0 }
/**
 * Half of the cores need twice the time for work that fills them all, and whisper's threads also wait for whichever of
 * them shares its core for a moment.
 */
const LOADS = [
  { name: 'half of the cores busy', busyCores: CORES / 2, atMost: 2.3 },
  { name: 'every core asked for twice', busyCores: 2 * CORES, atMost: 4 },
]

/**
 * `summarise` compares the reply with this text to the letter.
 */
const ANSWER = Array.from({ length: 300 }, (_, index) => `- Point ${index} of the summary`).join('\n')
const TRANSCRIPT = Array.from({ length: 100 }, (_, index) => `Ada: this is line ${index} of the meeting.`).join('\n')

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  try {
    // The three run one after another, so that none is a load on the next. The first two have a
    // home folder of their own, and with it their own database.
    return [
      ...(await measureFile(join(home, 'file'))),
      ...(await measureSummary(join(home, 'summary'))),
      ...(await measureLiveWords(home)),
    ]
  } finally {
    await removeFolder(home)
  }
}

/** Without a language model, whose summary of the file would take longer than the file. */
function measureFile(home: string): Promise<Figure[]> {
  // This also creates the user data folder, in which `withApp` then opens the database.
  const recording = join(makeFolder(home, 'recordings'), 'recording.wav')
  return withApp(home, null, async (app) => {
    // Copies the audio stream without encoding it again.
    await runBareFfmpeg('-i', speech.people.path, '-c', 'copy', recording)
    return compareLoads('a file to text and speakers', ROUNDS, async () => {
      return (await storeTranscript(app, recording, READY_MODELS)).ms
    })
  })
}

function measureSummary(home: string): Promise<Figure[]> {
  const llm = join(makeFolder(home, 'model'), 'model.gguf')
  writeFileSync(llm, makeLanguageModel('slow', ANSWER, { layers: 8, width: 512 }))
  return withApp(home, llm, async (app) => {
    // The model stays in memory.
    await summarise(app)
    // The first summary above is not measured, so all rounds find the model loaded.
    return compareLoads('a summary', ROUNDS, () => time(() => summarise(app)))
  })
}

/**
 * Runs `work` in a signed-in application with its own service, and stops both afterwards, also
 * when `work` fails. `llm` is null for an application without a language model.
 */
async function withApp<Result>(home: string, llm: string | null, work: (app: RunningApp) => Promise<Result>) {
  const db = openAndMigrate(join(userDataDirOf(home), DATABASE_FILE_NAME))
  makeReady(db, userDataDirOf(home), { llm })
  writeSetting(db, 'cpu_threads_auto', 'true')
  // The models and settings are written and the connection closed before the application starts.
  db.close()
  const cloud = await TestCloud.create(join(home, 'cloud'))
  const app = new RunningApp({ home, apiUrl: cloud.url, controlled: true })
  try {
    await signIn(await app.mainPage(), await cloud.createAccount())
    // Without `await` here, the application would be stopped while `work` still runs.
    return await work(app)
  } finally {
    await app.dispose()
    await cloud.stop()
  }
}

function makeFolder(home: string, name: string): string {
  const folder = join(userDataDirOf(home), name)
  mkdirSync(folder, { recursive: true })
  return folder
}

/** A meeting is too long for more than one round. */
function measureLiveWords(home: string): Promise<Figure[]> {
  return compareLoads('from a spoken word to its commit', 1, async ({ busyCores }) => {
    // Named after the load, such as meeting-0 and meeting-16. A second round would meet the same
    // name, and `mkdirSync` fails on a folder that exists.
    const folder = join(home, `meeting-${busyCores}`)
    mkdirSync(folder)
    const { commits } = await holdLiveMeeting(folder, { hasThreadLimit: false })
    // Turns seconds into milliseconds, the unit that `compareLoads` expects.
    return 1000 * median(commitDelays(commits))
  })
}

/** The loads take turns, so that a change of the machine hits all alike. `measure` returns milliseconds. */
async function compareLoads(
  work: string,
  rounds: number,
  measure: (load: { busyCores: number }) => Promise<number>,
): Promise<Figure[]> {
  // Idle is measured like the other loads, but serves as the divisor and gets no figure of its
  // own. Three rounds make nine measurements and two figures.
  const values = new Map([IDLE, ...LOADS].map((load) => [load, [] as number[]]))
  for (let round = 0; round < rounds; round++) {
    for (const [load, measured] of values) measured.push(await withBusyCores(load.busyCores, () => measure(load)))
  }
  const medianOf = (load: { busyCores: number }) => median(values.get(load) ?? [])
  const inSeconds = (load: { busyCores: number }) => `${(medianOf(load) / 1000).toFixed(1)} s`
  // An idle median of 10 s and 22 s with half of the cores busy give 2.2, which is within the
  // limit of 2.3.
  return LOADS.map((load) => ({
    name: `${work}, with ${load.name}`,
    value: medianOf(load) / medianOf(IDLE),
    unit: '×',
    atMost: load.atMost,
    detail: `${inSeconds(load)} against ${inSeconds(IDLE)} idle`,
  }))
}

/** One program with many threads, which ends with this one. */
async function withBusyCores<Result>(count: number, work: () => Promise<Result>): Promise<Result> {
  // A fraction rounds up: 3.5 starts four workers, for i from 0 to 3. With 0 the program starts no
  // worker and merely waits, so the idle case runs through the same steps.
  const spin = `for (let i = 0; i < ${count}; i++) new (require('worker_threads').Worker)('for (;;);', { eval: true })`
  // The workers spin in threads of their own, which leaves the main thread free to notice that its
  // input has ended. That happens when this process is gone, however it ended.
  const endWithParent = `process.stdin.resume().on('end', () => process.kill(process.pid, 'SIGKILL'))`
  // Detached, it is in a process group of its own, so Ctrl+C in the terminal does not reach it;
  // the end of its input does.
  const program = spawn(process.execPath, ['-e', `${spin};${endWithParent}`], { detached: true })
  try {
    return await work()
  } finally {
    program.kill('SIGKILL')
    // The next load starts after this one has gone, so two loads do not overlap.
    await once(program, 'exit')
  }
}

/**
 * Sends one request to the model through the page and waits for the full reply.
 */
async function summarise(app: RunningApp): Promise<void> {
  const page = await app.mainPage()
  const prompt = `Summarise this meeting.\n\n${TRANSCRIPT}`
  const request = { llmModelId: READY_LLM_ID, op: 'enhance', transcript: TRANSCRIPT, prompt } as const
  // The request is passed as an argument because the function runs in the page and cannot see
  // variables from here.
  const reply = await page.evaluate((request) => desktopAPI.offline.transcribe.llmRun(request), request)
  // A failed or shortened reply would be quick and make the time look good, so it ends the
  // benchmark instead.
  if (!reply.ok || reply.text !== ANSWER) throw new Error('The summary is not the answer of the model')
}

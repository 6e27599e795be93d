/** From a file to its stored transcript in the real application, against the programs that it runs. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { SPEECH_LEVELLING_FILTER } from '@main/offline/transcribe/audio/transcode'
import { planChunks } from '@main/offline/transcribe/auto/plan-chunks'
import { parseVadSegments } from '@main/offline/transcribe/whisper/find-speech'
import { sliceWav } from '@node/speech/wav-file'
import { UNKNOWN_SPEAKER } from '@shared/speakers/labels'
import type { Seconds } from '@shared/time/durations'
import { runBare, runBareFfmpeg } from '@test/fixtures/bare-engines'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { engine, speech, testModels } from '@test/fixtures/engines'
import { makeReady, READY_MODELS } from '@test/fixtures/ready-models'
import { removeFolder } from '@test/fixtures/remove-folder'
import { signIn } from '@test/journeys/support/account-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import { compare, type Figure, time } from './figures'
import { storeTranscript } from './local-transcription'

const ROUNDS = 3
const TEN_MINUTES = 600
const HOUR = 3600
/** In the long files the 143 s of speech come back this often, with silence between. Talk throughout takes too long. */
const SPEECH_PERIOD = 900

/** Half of the cores, which leaves room for the speakers. Ten minutes are decoded by as many programs side by side. */
const THREADS = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)))
const MODEL = ['-m', testModels.whisperPeople]
/**
 * Greedy decoding, with no text carried from one window to the next and JSON as output. Threads
 * and language are left to each call, because the passes differ in them.
 */
const DECODE = [...MODEL, '-oj', '-bo', '1', '-bs', '1', '-mc', '0', '--temperature', '0.0']
/**
 * Mono, 16 kHz and 16 bits, the form in which whisper.cpp works.
 */
const TO_WAV = ['-ac', '1', '-ar', '16000', '-c:a', 'pcm_s16le']

const inSeconds = (ms: number) => `${(ms / 1000).toFixed(1)} s`

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const cloud = await TestCloud.create(join(home, 'cloud'))
  // Settings and models have to be in place before the application starts, and the database is
  // closed again by then.
  const folder = prepareComputer(userDataDirOf(home))
  const app = new RunningApp({ home, apiUrl: cloud.url, controlled: true })
  try {
    await signIn(await app.mainPage(), await cloud.createAccount())
    // In sequence, since both groups load the cores and write into the same folder.
    return [...(await againstBarePrograms(app, folder)), ...(await overHours(app, folder))]
  } finally {
    await app.dispose()
    await cloud.stop()
    await removeFolder(home)
  }
}

/** Returns a folder whose files a page may have transcribed without picking them. */
function prepareComputer(userDataDir: string): string {
  const folder = join(userDataDir, 'recordings')
  mkdirSync(folder, { recursive: true })
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  makeReady(db, userDataDir, { llm: null })
  // The bare passes use the same number, so both sides get an equal share of the machine. With 16
  // cores, half is 8 and the cap makes it 4; with 6 it is 3; with one, half rounds down to 0 and
  // is raised to 1.
  writeSetting(db, 'cpu_threads_manual', `${THREADS}`)
  writeSetting(db, 'whisper_processors_auto', 'false')
  writeSetting(db, 'whisper_processors_manual', `${THREADS}`)
  writeSetting(db, 'offline_fast_mode', 'true')
  db.close()
  return folder
}

async function againstBarePrograms(app: RunningApp, folder: string): Promise<Figure[]> {
  const source = await repeatSound(speech.people.path, TEN_MINUTES, folder)
  // Only the speech model is named here, unlike in the long files, because the bare passes do not
  // look for speakers.
  const { ours, baseline, ratio } = await compare(
    ROUNDS,
    async () => (await storeTranscript(app, source, { sttModelId: READY_MODELS.sttModelId })).ms,
    () => time(() => makeBarePasses(source, join(folder, 'bare'))),
  )
  // One program with several threads over the whole file, run a single time. Its figure has no
  // limit and serves as orientation.
  const plainMs = await time(() => runBare(engine.whisperCli, [...DECODE, '-t', `${THREADS}`, '-l', 'auto', source]))
  const detail = `${inSeconds(ours)} against ${inSeconds(baseline)}`
  return [
    { name: 'ten minutes to stored text, against the same passes bare', value: ratio, unit: '×', atMost: 1.15, detail },
    { name: 'the same, against one plain run', value: ours / plainMs, unit: '×', detail: inSeconds(plainMs) },
  ]
}

/** Only the passes that every file needs: what the application decodes a second time counts against it. */
async function makeBarePasses(source: string, folder: string): Promise<void> {
  // Fails if the folder exists, so the removal at the end is what lets the next round begin.
  mkdirSync(folder)
  const [plain, levelled] = [join(folder, 'plain.wav'), join(folder, 'levelled.wav')]
  await runBareFfmpeg('-threads', '1', '-i', source, ...TO_WAV, plain)
  // Levelling starts from the plain file instead of the source, which makes it a pass of its own.
  await runBareFfmpeg('-threads', '1', '-i', plain, '-af', SPEECH_LEVELLING_FILTER, ...TO_WAV, levelled)
  // With -dl the program stops once it has detected the language. Finding speech comes before
  // that, and its segments are read from what it prints to stderr.
  const { stderr } = await runBare(engine.whisperCli, [
    ...[...MODEL, '-t', `${THREADS}`, '-f', levelled, '-dl', '-l', 'auto', '--vad', '--vad-model', engine.sileroGgml],
    ...['--vad-speech-pad-ms', '300', '--vad-max-speech-duration-s', '30'],
  ])
  // The index names the file of each chunk and also decides which worker decodes it.
  const chunks = planChunks(parseVadSegments(stderr), [], TEN_MINUTES).map((chunk, index) => {
    return { ...chunk, path: join(folder, `c${index}.wav`) }
  })
  const decodeShare = async (worker: number) => {
    // Chunks are dealt out in turn: with four workers, worker 1 takes chunks 1, 5, 9 and so on.
    // Early and late parts of the file are thus spread over all of them.
    const share = chunks.filter((_, index) => index % THREADS === worker)
    for (const { start, end, path } of share) await sliceWav(levelled, start, end, path)
    // A worker hands all its files to one program, so the model is loaded once for each worker and
    // not for each chunk. One thread each keeps the total at THREADS.
    await runBare(engine.whisperCli, [...DECODE, '-t', '1', '-l', 'en', '-p', '1', ...share.map(({ path }) => path)])
  }
  // The pass is over when the slowest worker is.
  await Promise.all(Array.from({ length: THREADS }, (_, worker) => decodeShare(worker)))
  rmSync(folder, { recursive: true })
}

async function overHours(app: RunningApp, folder: string): Promise<Figure[]> {
  const period = join(folder, 'period.wav')
  // The filter adds silence without end and -t cuts it at 900 s, so 143 s of speech are followed
  // by 757 s of silence.
  await runBareFfmpeg('-i', speech.people.path, '-af', 'apad', '-t', `${SPEECH_PERIOD}`, period)
  // An hour holds four periods, or 572 s of speech, and four hours hold sixteen, or 2,288 s. Work
  // that grows with the length comes out at a ratio of 4.
  const sources = await Promise.all([repeatSound(period, HOUR, folder), repeatSound(period, 4 * HOUR, folder)])

  // One meter runs across both files, so growth and stalls are those of the whole five hours of
  // sound.
  await app.control.startLoadMeter()
  const hour = await storeWithSpeakers(app, sources[0])
  const fourHours = await storeWithSpeakers(app, sources[1])
  const { growthBytes, longestStall, longestComputingMs } = await app.control.stopLoadMeter()

  const { ms, computingMs, waitingForCoreMs } = longestStall
  return [
    {
      name: 'four hours with speakers, a sixth of them speech, against one hour',
      value: fourHours.ms / hour.ms,
      unit: '×',
      atMost: 4.4,
      detail: `${inSeconds(fourHours.ms)} for ${fourHours.lines} lines against ${inSeconds(hour.ms)} for ${hour.lines}`,
    },
    { name: 'growth of the main process meanwhile', value: growthBytes / 2 ** 20, unit: 'MB', atMost: 150 },
    {
      name: 'longest stall of its event loop',
      value: ms,
      unit: 'ms',
      atMost: 50,
      detail: `${computingMs.toFixed(0)} ms computing, ${waitingForCoreMs.toFixed(0)} ms waiting for a core`,
    },
    { name: 'longest computing without a break', value: longestComputingMs, unit: 'ms' },
  ]
}

async function storeWithSpeakers(app: RunningApp, audioPath: string) {
  const { ms, segments } = await storeTranscript(app, audioPath, READY_MODELS)
  // A run that found no speakers would have skipped work and looked fast, so a single line with an
  // unknown speaker ends the measurement.
  if (segments.some(({ speaker }) => speaker === UNKNOWN_SPEAKER)) throw new Error('No speakers were found')
  return { ms, lines: segments.length }
}

/**
 * Loops the source without end and cuts it at the length. The file is named after the length
 * alone, so two sources of equal length would overwrite each other in one folder.
 */
async function repeatSound(source: string, length: Seconds, folder: string): Promise<string> {
  const path = join(folder, `${length}.flac`)
  // FLAC loses nothing, and the lowest compression level is the quickest to write.
  await runBareFfmpeg('-stream_loop', '-1', '-i', source, '-t', `${length}`, '-compression_level', '0', path)
  return path
}

/** The file transcriber against the programs that it runs. Takes a quarter of an hour: it transcribes over five hours. */
import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { promisify } from 'node:util'
import { closeDatabase, getDatabase } from '@main/database/connection'
import { SPEECH_LEVELLING_FILTER } from '@main/offline/transcribe/audio/transcode'
import { sliceWav } from '@main/offline/transcribe/audio/wav-file'
import { planChunks } from '@main/offline/transcribe/auto/plan-chunks'
import { parseVadSegments } from '@main/offline/transcribe/auto/vad-output'
import { WhisperCliTranscriber } from '@main/offline/transcribe/whisper/whisper-cli-transcriber'
import { getUserDataDir, installShell } from '@main/shell'
import { createFakeShell } from '@shell/fake'
import { engine, speech, testModels } from '@test/fixtures/engines'
import { installTestEngine } from '@test/fixtures/installed-engine'
import { removeFolder } from '@test/fixtures/remove-folder'
import { compare, type Figure, time } from './figures'

/** Fewer than four, so that one `whisper-cli` runs at a time whatever the length. */
const THREADS = Math.min(2, availableParallelism())
const MODEL = ['-m', testModels.whisperPeople, '-t', String(THREADS)]
const DECODE = [...MODEL, '-oj', '-bo', '1', '-bs', '1', '-mc', '0', '--temperature', '0.0']
const TO_WAV = ['-ac', '1', '-ar', '16000', '-c:a', 'pcm_s16le']

const run = (program: string, args: string[]) => promisify(execFile)(program, args, { maxBuffer: Infinity })
const ffmpeg = (...args: string[]) => run('ffmpeg', ['-y', '-v', 'error', ...args])
const inSeconds = (ms: number) => `${(ms / 1000).toFixed(1)} s`

export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  try {
    installShell(createFakeShell(folder))
    installTestEngine(getUserDataDir())
    getDatabase()
    const transcriber = new WhisperCliTranscriber({
      describeMachine: async () => ({ physicalCores: THREADS, logicalCores: THREADS }),
    })
    await transcriber.load(testModels.whisperPeople)
    return [...(await againstBarePrograms(transcriber, folder)), ...(await overHours(transcriber, folder))]
  } finally {
    closeDatabase()
    await removeFolder(folder)
  }
}

async function againstBarePrograms(transcriber: WhisperCliTranscriber, folder: string): Promise<Figure[]> {
  const source = await repeatSpeech(folder, 600)
  const { ours, baseline, ratio } = await compare(
    1,
    () => time(() => transcriber.transcribe(source)),
    () => time(() => makeBarePasses(source, 600, join(folder, 'bare'))),
  )
  const plainMs = await time(() => run(engine.whisperCli, [...DECODE, '-l', 'auto', '-f', source]))
  const detail = `${inSeconds(ours)} against ${inSeconds(baseline)}`
  return [
    { name: 'ten minutes, against the same passes run bare', value: ratio, unit: '×', atMost: 1.15, detail },
    { name: 'ten minutes, against one plain run', value: ours / plainMs, unit: '×', detail: inSeconds(plainMs) },
  ]
}

async function makeBarePasses(source: string, seconds: number, folder: string): Promise<void> {
  mkdirSync(folder)
  const [plain, levelled] = [join(folder, 'plain.wav'), join(folder, 'levelled.wav')]
  await ffmpeg('-i', source, ...TO_WAV, plain)
  await ffmpeg('-i', plain, '-af', SPEECH_LEVELLING_FILTER, ...TO_WAV, levelled)
  const { stderr } = await run(engine.whisperCli, [
    ...[...MODEL, '-f', levelled, '-dl', '-l', 'auto', '--vad', '--vad-model', engine.sileroGgml],
    ...['--vad-speech-pad-ms', '300', '--vad-max-speech-duration-s', '30'],
  ])
  const chunks = planChunks(parseVadSegments(stderr), [], seconds).map((chunk, index) => {
    return { ...chunk, path: join(folder, `c${index}.wav`) }
  })
  for (const { start, end, path } of chunks) await sliceWav(levelled, start, end, path)
  await run(engine.whisperCli, [...DECODE, '-l', 'en', '-p', '1', ...chunks.map(({ path }) => path)])
  rmSync(folder, { recursive: true })
}

async function overHours(transcriber: WhisperCliTranscriber, folder: string): Promise<Figure[]> {
  const [hour, fourHours] = [await repeatSpeech(folder, 3600), await repeatSpeech(folder, 4 * 3600)]
  const before = process.memoryUsage.rss()
  let peak = before
  const sampler = setInterval(() => {
    peak = Math.max(peak, process.memoryUsage.rss())
  }, 50)
  const delays = monitorEventLoopDelay({ resolution: 5 })
  delays.enable()
  const hourMs = await time(() => transcriber.transcribe(hour))
  const fourHoursMs = await time(() => transcriber.transcribe(fourHours))
  delays.disable()
  clearInterval(sampler)
  const detail = `${inSeconds(fourHoursMs)} against ${inSeconds(hourMs)}`
  return [
    { name: 'four hours, against one', value: fourHoursMs / hourMs, unit: '×', atMost: 4.4, detail },
    { name: 'growth of this process meanwhile', value: (peak - before) / 2 ** 20, unit: 'MB', atMost: 150 },
    { name: 'longest stall of its event loop', value: delays.max / 1e6, unit: 'ms', atMost: 50 },
  ]
}

async function repeatSpeech(folder: string, seconds: number): Promise<string> {
  const path = join(folder, `${seconds}.flac`)
  await ffmpeg('-stream_loop', '-1', '-i', speech.people.path, '-t', String(seconds), '-compression_level', '0', path)
  return path
}

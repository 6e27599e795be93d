import { copyFileSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { mergeSegmentSpeakers } from '@main/offline/speakers/align'
import type { DiarizationModelPaths } from '@main/offline/speakers/diarization-provider'
import { diarizationConfig } from '@main/offline/speakers/diarize/engine-config'
import { SherpaOnnxDiarizer } from '@main/offline/speakers/diarize/sherpa-onnx-diarizer'
import { runProgram } from '@main/programs/run'
import { DEFAULT_SPEAKER_EMBEDDING_ID } from '@shared/speakers/speaker-models'
import { speech, testModels } from '@test/fixtures/engines'
import { removeFolder } from '@test/fixtures/remove-folder'
import { compare, type Figure, time } from './figures'

const ROUNDS = 3
const LINE_SECONDS = 3

const BARE_PROGRAM = `
  const sherpa = require('sherpa-onnx-node')
  const [, config, path] = process.argv
  new sherpa.OfflineSpeakerDiarization(JSON.parse(config)).process(sherpa.readWave(path).samples)`

interface Recording {
  path: string
  seconds: number
}

export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const models = {
    segmentation: testModels.segmentation,
    embedding: join(folder, `${DEFAULT_SPEAKER_EMBEDDING_ID}.onnx`),
  }
  try {
    copyFileSync(testModels.embeddingPeople, models.embedding)
    return [await againstBareEngine(folder, models), ...(await longRecordings(folder, models))]
  } finally {
    await removeFolder(folder)
  }
}

/** Both sides start a process, read the file, load the models and end. */
async function againstBareEngine(folder: string, models: DiarizationModelPaths): Promise<Figure> {
  const recording = await repeatSpeech(folder, 600)
  const args = ['-e', BARE_PROGRAM, JSON.stringify(diarizationConfig(models)), recording.path]
  const { ours, baseline, ratio } = await compare(
    ROUNDS,
    () => time(() => findSpeakers(recording, models)),
    () => time(() => runProgram(process.execPath, args, { timeoutMs: null })),
  )
  const detail = `${Math.round(ours)} ms against ${Math.round(baseline)} ms`
  return { name: 'speakers of ten minutes, against bare sherpa-onnx', value: ratio, unit: '×', atMost: 1.15, detail }
}

async function longRecordings(folder: string, models: DiarizationModelPaths): Promise<Figure[]> {
  const [hour, fourHours] = [await repeatSpeech(folder, 3600), await repeatSpeech(folder, 4 * 3600)]
  const delays = monitorEventLoopDelay({ resolution: 1 })
  const memoryBefore = process.memoryUsage.rss()
  let memoryPeak = memoryBefore
  const measureMemory = () => (memoryPeak = Math.max(memoryPeak, process.memoryUsage.rss()))
  const timer = setInterval(measureMemory, 100)

  delays.enable()
  const { ours, baseline, ratio } = await compare(
    1,
    () => time(() => findSpeakers(fourHours, models)),
    () => time(() => findSpeakers(hour, models)),
  ).finally(() => clearInterval(timer))
  delays.disable()

  const detail = `${Math.round(ours / 1000)} s against ${Math.round(baseline / 1000)} s`
  return [
    { name: 'speakers of four hours, against one hour', value: ratio, unit: '×', atMost: 4.4, detail },
    { name: 'growth of this process meanwhile', value: (memoryPeak - memoryBefore) / 2 ** 20, unit: 'MB', atMost: 150 },
    { name: 'longest stall of its event loop', value: delays.max / 1e6, unit: 'ms', atMost: 50 },
  ]
}

async function repeatSpeech(folder: string, seconds: number): Promise<Recording> {
  const path = join(folder, `${seconds}.wav`)
  const args = ['-stream_loop', '-1', '-i', speech.people.path, '-t', `${seconds}`, '-c', 'copy', path]
  await runProgram('ffmpeg', args, { timeoutMs: null })
  return { path, seconds }
}

async function findSpeakers({ path, seconds }: Recording, models: DiarizationModelPaths): Promise<void> {
  const workerPath = join(process.env.QUORVEL_BUILD_DIR ?? 'dist', 'workers/sherpa.worker.js')
  const diarizer = new SherpaOnnxDiarizer({ workerPath })
  await diarizer.load(models)
  const turns = await diarizer.diarize(path).finally(() => diarizer.unload())
  if (turns.length === 0) throw new Error('No speakers were found')
  const lines = Array.from({ length: seconds / LINE_SECONDS }, (_, index) => ({
    start: index * LINE_SECONDS,
    end: (index + 1) * LINE_SECONDS,
  }))
  mergeSegmentSpeakers(lines, turns)
}

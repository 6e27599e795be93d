/** Finds speakers with sherpa-onnx. Each run has a worker of its own; this process reads only the file's header. */

import { existsSync } from 'node:fs'
import { availableParallelism, freemem } from 'node:os'
import { startWorker } from '@node/processes/worker'
import { AppError } from '@shared/errors'
import { isRecord, parseJson } from '@shared/json'
import type { DiarizeProgress } from '@shared/speakers/progress'
import { HOUR, MINUTE, type Milliseconds, SECOND, type Seconds, toMilliseconds } from '@shared/time/durations'
import type {
  DiarizationInterval,
  DiarizationModelPaths,
  DiarizationProvider,
  DiarizeOptions,
} from '../diarization-provider'
import { labelSinglePassDiarization, validSpeakerCount } from './label'
import { pcm16MonoDurationSec } from './pcm-window'
import {
  type ClusteredSegment,
  type DiarizeWindow,
  type EmbeddedSpeaker,
  type SherpaWorkerJob,
  type SherpaWorkerResult,
  type SpeakerRanges,
  sherpaWorker,
} from './protocol'
import { diarizeWindowConcurrency, planDiarizeWindows, type WindowSettings } from './windows'

/** Twice the longest recording that is not cut into windows. */
const DEFAULT_WORKER_TIMEOUT_MS = 30 * MINUTE
/**
 * Handed to `startWorker` on its own, apart from the time limit that `#run` gives to the job.
 */
export const STARTUP_TIMEOUT_MS = 30 * SECOND

/** False never cuts a recording into windows. */
type DiarizerChunking = WindowSettings | false

export interface DiarizerSettings {
  workerTimeoutMs?: Milliseconds
  workerPath?: string
  chunking?: DiarizerChunking
  /**
   * Called only after a success: a failed or cancelled `diarize` throws before it gets here.
   * `audioSec` is 0 when the header gave no length.
   */
  onFinished?(audioSec: Seconds, elapsedMs: Milliseconds): void
}

/**
 * The part that all runs of one recording share. `#diarizeWhole` adds the speaker count to a copy,
 * `#diarizeWindows` adds a window.
 */
type DiarizeJob = Extract<SherpaWorkerJob, { type: 'diarize' }>

export class SherpaOnnxDiarizer implements DiarizationProvider {
  readonly #workerTimeoutMs: Milliseconds
  /** One for each worker that runs. */
  readonly #exits = new Set<Promise<unknown>>()
  /**
   * Null before `load` and again after `unload`. `diarize` throws then.
   */
  #modelPaths: DiarizationModelPaths | null = null
  /**
   * Its signal reaches the workers of every job, so that `unload` can end them all.
   */
  #unloaded = new AbortController()

  constructor(private readonly settings: DiarizerSettings = {}) {
    this.#workerTimeoutMs = settings.workerTimeoutMs ?? DEFAULT_WORKER_TIMEOUT_MS
  }

  /**
   * Only checks and keeps the paths; no worker starts here. When the check throws, the pair from
   * an earlier `load` stays in place.
   */
  async load(models: DiarizationModelPaths | string): Promise<void> {
    this.#modelPaths = readModelPair(models)
  }

  async diarize(audioPath: string, given: DiarizeOptions = {}): Promise<DiarizationInterval[]> {
    if (!this.#modelPaths) throw new Error('SherpaOnnxDiarizer: load the models first')
    // The paths are copied into the job before the first `await`, so an `unload` in the meantime
    // cannot turn them into null halfway.
    const job: DiarizeJob = { type: 'diarize', audioPath, modelPaths: this.#modelPaths }
    // A count that `validSpeakerCount` turns down is dropped, not reported, and the number of
    // speakers is then left open. The unload signal is also taken before the first `await`: an
    // `unload` while the header is read still cancels this run.
    const options = {
      ...given,
      numSpeakers: validSpeakerCount(given.numSpeakers) ?? undefined,
      signal: AbortSignal.any([this.#unloaded.signal, ...(given.signal ? [given.signal] : [])]),
    }
    const startedAt = performance.now()
    const durationSec = await pcm16MonoDurationSec(audioPath)
    const windows = this.planWindows(durationSec)
    const segments = windows
      ? await this.#diarizeWindows(job, windows, options)
      : await this.#diarizeWhole(job, options)
    this.settings.onFinished?.(durationSec ?? 0, performance.now() - startedAt)
    return segments.map(({ start, end, speaker }) => ({
      start,
      end,
      speaker: `SPEAKER_${String(speaker).padStart(2, '0')}`,
    }))
  }

  /** Null when the recording is diarized in one run. */
  planWindows(durationSec: Seconds | null): DiarizeWindow[] | null {
    const { chunking } = this.settings
    // With the default settings 900 s stay whole, while 901 s give round(881 / 580) = 2 windows: 0
    // to 460.5 and 440.5 to 901. Without a known length nothing can be planned.
    const windows = chunking === false || durationSec === null ? [] : planDiarizeWindows(durationSec, chunking)
    // A plan of one window counts as none, so that the engine is given the speaker count, which a
    // window never gets.
    return windows.length > 1 ? windows : null
  }

  /** One voice vector for each speaker, from the given stretches. Needs no `load`. */
  async embedSpeakers(audioPath: string, embeddingPath: string, speakers: SpeakerRanges[]): Promise<EmbeddedSpeaker[]> {
    if (speakers.length === 0) return []
    // Takes no signal from the caller, so only `unload` or the time limit stops it.
    const { embeddings } = await this.#run({ type: 'embed', audioPath, embeddingPath, speakers }, this.#unloaded.signal)
    if (!embeddings) throw new Error('SherpaOnnxDiarizer: embed run returned no vectors')
    return embeddings
  }

  async unload(): Promise<void> {
    this.#modelPaths = null
    this.#unloaded.abort()
    // An aborted controller stays aborted. Without a new one, every run after the next `load`
    // would be cancelled at once.
    this.#unloaded = new AbortController()
    // Waits for the workers registered at this moment, so that none of them still runs when
    // `unload` returns.
    await Promise.all(this.#exits)
  }

  async #diarizeWhole(job: DiarizeJob, options: DiarizeOptions): Promise<ClusteredSegment[]> {
    const { numSpeakers, signal, onProgress } = options
    onProgress?.({ done: 0, total: 1, running: 1 })
    // The count goes to the engine itself here. With windows it is applied only when the clusters
    // are linked.
    const result = clustersOf(await this.#run({ ...job, numSpeakers }, signal))
    onProgress?.({ done: 1, total: 1, running: 0 })
    return labelSinglePassDiarization(result, options)
  }

  async #diarizeWindows(job: DiarizeJob, windows: DiarizeWindow[], options: DiarizeOptions) {
    const { numSpeakers, maxSpeakers, signal, onProgress } = options
    // A window gets no count: not everybody speaks in each.
    const runWindow = async (window: DiarizeWindow) => {
      const twiceItsLength = toMilliseconds(2 * (window.endSec - window.startSec))
      // With the default limit of 30 minutes, a window of 10 minutes keeps those 30, one of 20
      // gets 40, and one of 40 gets 60, not 80. The cap also holds for a `workerTimeoutMs` above
      // an hour.
      const timeoutMs = Math.min(HOUR, Math.max(this.#workerTimeoutMs, twiceItsLength))
      return { window, ...clustersOf(await this.#run({ ...job, window }, signal, timeoutMs)) }
    }
    // Measured once, before the first window starts. Memory that is taken or freed later does not
    // change the number.
    const concurrency = diarizeWindowConcurrency(availableParallelism(), freemem())
    // Throws when any window failed, so the label run never sees a recording with gaps. The order
    // matters too, as stitching finds the neighbours of a window by its position.
    const results = await runWindows(windows, concurrency, runWindow, onProgress)
    // Hours of talk give hundreds of clusters. Linking them here would stall every window of the application.
    const { labelled } = await this.#run({ type: 'label', results, numSpeakers, maxSpeakers }, signal)
    if (!labelled) throw new Error('SherpaOnnxDiarizer: label run returned no turns')
    return labelled
  }

  /** Settles when the worker is gone, whatever the outcome. */
  async #run(job: SherpaWorkerJob, signal?: AbortSignal, timeoutMs = this.#workerTimeoutMs) {
    // Windows may still be waiting when the signal fires. This stops them before a worker is
    // started for nothing.
    if (signal?.aborted) throw new AppError('CANCELLED', 'diarization was cancelled')
    const { workerPath: path } = this.settings
    const worker = startWorker(sherpaWorker, { path, startupTimeoutMs: STARTUP_TIMEOUT_MS })
    // Registered before the first `await`, so that `unload` cannot miss a worker that has just
    // started.
    this.#exits.add(worker.exited)
    try {
      // The first message is the whole answer, because the worker posts one reply for each job.
      const reply = await worker.ask(job, (first) => first, { timeoutMs, signal })
      if (reply.type === 'error') throw new Error(reply.message)
      return reply
    } finally {
      // Also after a success, since a worker does one job only. The entry is removed after the
      // kill, so `unload` keeps waiting for a worker that is still ending.
      await worker.kill()
      this.#exits.delete(worker.exited)
    }
  }
}

function clustersOf({ window }: SherpaWorkerResult) {
  if (!window) throw new Error('SherpaOnnxDiarizer: window run returned no clusters')
  return window
}

/** Takes the paths or their JSON text. Throws unless both files exist. */
function readModelPair(models: DiarizationModelPaths | string): DiarizationModelPaths {
  const pair = typeof models === 'string' ? parsePair(models.trim()) : models
  // Checked here so that a wrong path fails in `load`, with its name, and not later inside a
  // worker.
  if (!existsSync(pair.segmentation)) throw new Error(`Segmentation model not found: ${pair.segmentation}`)
  if (!existsSync(pair.embedding)) throw new Error(`Embedding model not found: ${pair.embedding}`)
  return pair
}

function parsePair(text: string): DiarizationModelPaths {
  // Two failures are told apart: undefined means that the JSON could not be read, null that the
  // text is no object at all, such as a bare file path. The second ends in the error that explains
  // the expected form.
  const value = text.startsWith('{') ? parseJson(text) : null
  if (value === undefined) throw new Error('SherpaOnnxDiarizer: diarizationModelPath JSON parse failed')
  if (!isRecord(value) || typeof value.segmentation !== 'string' || typeof value.embedding !== 'string') {
    throw new Error('SherpaOnnxDiarizer requires { segmentation, embedding } paths. Pass the pair as a JSON string.')
  }
  return { segmentation: value.segmentation, embedding: value.embedding }
}

/**
 * Runs up to `concurrency` windows at once and returns their results in order. After a failure no further window
 * starts, and the first error is thrown once the running ones have ended.
 */
export async function runWindows<Window, Result>(
  windows: readonly Window[],
  concurrency: number,
  run: (window: Window) => Promise<Result>,
  onProgress?: (progress: DiarizeProgress) => void,
): Promise<Result[]> {
  const results: Result[] = []
  // In the order of failure, which need not be the order of the windows.
  const errors: unknown[] = []
  // A copy, so that `splice` leaves the caller's list alone. Each window keeps its index, because
  // a later one may finish first.
  const waiting = [...windows.entries()]
  const running = new Set<Promise<void>>()
  let done = 0

  function start(index: number, window: Window): void {
    // The catch comes before the finally, so `settled` does not reject when a window fails. The
    // race below then only wakes the loop, and the remaining windows can end.
    const settled: Promise<void> = run(window)
      .then((result) => {
        results[index] = result
        done += 1
      })
      .catch((error: unknown) => void errors.push(error))
      .finally(() => running.delete(settled))
    running.add(settled)
  }

  for (;;) {
    // With 4 windows and a concurrency of 3, the first round starts three and the next starts the
    // fourth once one has ended. `concurrency` must be at least 1: with 0 nothing would start and
    // the result would be empty.
    if (errors.length === 0) for (const entry of waiting.splice(0, concurrency - running.size)) start(...entry)
    // Reported after the free places are filled. The last call has `running` at 0, and after a
    // failure `done` stays below `total`.
    onProgress?.({ done, total: windows.length, running: running.size })
    if (running.size === 0) break
    await Promise.race(running)
  }
  if (errors.length > 0) throw errors[0]
  return results
}

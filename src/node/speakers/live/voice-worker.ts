import { randomUUID } from 'node:crypto'
import { createLogger } from '@node/log'
import { startWorker, type WorkerExit, type WorkerProcess } from '@node/processes/worker'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'
import {
  type LiveSpeakerWorkerInbound,
  type LiveSpeakerWorkerOutbound,
  liveSpeakersWorker,
  type VoiceSample,
} from './protocol'

const log = createLogger('live-speakers')

const LOAD_TIMEOUT_MS = 30 * SECOND
const SAMPLE_TIMEOUT_MS = 20 * SECOND
/** The models take 100 MB. */
const IDLE_MS = MINUTE

export interface LiveSpeakerModels {
  /** Paths. */
  vadModel: string
  embeddingModel: string
  /** The catalogue id of the latter. */
  embeddingId: string
}

type Hop = Extract<LiveSpeakerWorkerOutbound, { type: 'hop' }>

interface Running {
  process: WorkerProcess<LiveSpeakerWorkerInbound, LiveSpeakerWorkerOutbound>
  embeddingId: string
  loaded: Promise<boolean>
}

export interface VoiceWorkerOptions {
  workerPath?: string
  loadTimeoutMs?: Milliseconds
}

/** The one owner of the process that hears voices. It ends when nobody has needed it for a minute. */
export class VoiceWorker extends Emitter<{ hop: [hop: Hop]; exit: [] }> {
  #running: Running | null = null
  #idleTimer: NodeJS.Timeout | undefined

  constructor(private readonly options: VoiceWorkerOptions = {}) {
    super()
  }

  get pid(): number | undefined {
    return this.#running?.process.pid
  }

  /** Resolves with whether the models are loaded. After a failure nothing runs, and the next call tries again. */
  load(models: LiveSpeakerModels): Promise<boolean> {
    clearTimeout(this.#idleTimer)
    if (this.#running?.embeddingId === models.embeddingId) return this.#running.loaded
    this.stop()
    const process = startWorker(liveSpeakersWorker, { path: this.options.workerPath })
    const running = { process, embeddingId: models.embeddingId, loaded: this.#load(process, models) }
    this.#running = running
    process.on('message', (reply) => this.#running === running && this.#receive(reply))
    process.on('exit', (exit) => this.#running === running && this.#handleExit(running, exit))
    return running.loaded
  }

  post(request: LiveSpeakerWorkerInbound): void {
    this.#running?.process.post(request)
  }

  /** Null when the worker does not answer. */
  async measure(pcm: Uint8Array): Promise<VoiceSample | null> {
    const id = randomUUID()
    const pick = (reply: LiveSpeakerWorkerOutbound) => (reply.type === 'sample' && reply.id === id ? reply : undefined)
    const timeoutMs = SAMPLE_TIMEOUT_MS
    const sample = await this.#running?.process
      .ask({ type: 'sample', id, pcm }, pick, { timeoutMs })
      .catch((error: unknown) => log.warn('no answer to a sample:', errorMessage(error)))
    return sample ?? null
  }

  stopWhenIdle(): void {
    clearTimeout(this.#idleTimer)
    this.#idleTimer = setTimeout(() => this.stop(), IDLE_MS).unref()
  }

  stop(): void {
    clearTimeout(this.#idleTimer)
    const running = this.#running
    this.#running = null
    void running?.process.kill()
  }

  /** Ends a worker that hangs, as if it had ended by itself. */
  kill(): void {
    void this.#running?.process.kill()
  }

  async #load(process: Running['process'], { vadModel, embeddingModel }: LiveSpeakerModels): Promise<boolean> {
    const { loadTimeoutMs: timeoutMs = LOAD_TIMEOUT_MS } = this.options
    const pick = (reply: LiveSpeakerWorkerOutbound) => {
      if (reply.type === 'error') throw new AppError('ENGINE_FAILED', reply.message)
      return reply.type === 'loaded' || undefined
    }
    try {
      return await process.ask({ type: 'load', vadModel, embeddingModel, numThreads: 1 }, pick, { timeoutMs })
    } catch (error) {
      if (errorCode(error) === 'TIMEOUT') log.warn('models did not load in time')
      else if (this.#running?.process === process) log.warn('models failed to load:', errorMessage(error))
      if (this.#running?.process === process) this.#running = null
      await process.kill()
      return false
    }
  }

  #receive(reply: LiveSpeakerWorkerOutbound): void {
    if (reply.type === 'hop') this.emit('hop', reply)
    else if (reply.type === 'error') log.warn('worker error:', reply.message)
  }

  /** A load that this cuts short fails by itself, and is no exit for others. */
  #handleExit(running: Running, { exitCode, signal }: WorkerExit): void {
    this.#running = null
    log.warn(`worker exited (code ${exitCode ?? signal})`)
    void running.loaded.then((wasLoaded) => wasLoaded && this.emit('exit'))
  }
}

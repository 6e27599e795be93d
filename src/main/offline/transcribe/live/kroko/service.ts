import { randomUUID } from 'node:crypto'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { createLogger } from '@node/log'
import type { WorkerExit } from '@node/processes/worker'
import { KROKO_SAMPLE_RATE, type KrokoModelPaths, type KrokoReply, type Utterance } from '@node/speech/kroko/protocol'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type {
  LiveTranscriptionEvents,
  WhisperStreamingBeginEvent,
  WhisperStreamingTerminationEvent,
} from '@shared/recordings/live-events'
import { MINUTE, type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { assertModelFilesExist, type KrokoWorker, type LoadOptions, loadWorker } from './load-worker'
import { PrewarmedWorker } from './prewarmed-worker'
import { UtteranceTurns } from './turns'

const log = createLogger('kroko')

const DEFAULT_STOP_TIMEOUT_MS = 10 * SECOND

/** A worker that dies sooner after its model was loaded again would only go on dying. */
const MIN_RUN_MS = MINUTE

export interface KrokoStreamingNeeds extends LoadOptions {
  activity: Pick<LocalTranscriptionActivity, 'beginLocalTranscription' | 'endLocalTranscription'>
  stopTimeoutMs?: Milliseconds
}

interface KrokoStartRequest {
  sessionId: string
  modelId: string
  modelPaths: KrokoModelPaths
  language?: string
}

interface Start {
  sessionId: string
  worker?: KrokoWorker
}

interface Session extends KrokoStartRequest {
  worker: KrokoWorker
  turns: UtteranceTurns
  startedAtMs: number
  samplesReceived: number
  /** When a worker that dies may be replaced again: never while its model is still loading. */
  restartableFromMs: number
  /** The sound that went to the worker before this one, whose clock began anew. */
  earlierSec: Seconds
  /** The newest partial of the present utterance. */
  heard: Utterance | null
  /** Whether the activity still counts it. */
  isCounted: boolean
  /** Set by `stop`. */
  closing?: Promise<WhisperStreamingTerminationEvent>
}

/** Turns the sound of a live recording into turns with a streaming model in a worker, one session at a time. */
export class KrokoStreamingService extends Emitter<LiveTranscriptionEvents> {
  #session: Session | null = null
  #starting: Start | null = null
  readonly #prewarmed: PrewarmedWorker

  constructor(private readonly needs: KrokoStreamingNeeds) {
    super()
    this.#prewarmed = new PrewarmedWorker(needs)
  }

  /** Returns false while a session runs or starts, and when the model does not load. */
  async prewarm(modelPaths: KrokoModelPaths, ttlMs: Milliseconds): Promise<boolean> {
    return !this.#session && !this.#starting && this.#prewarmed.load(modelPaths, ttlMs)
  }

  dropPrewarm(reason = 'cancelled'): void {
    this.#prewarmed.drop(reason)
  }

  /** Ends a session that is still there. A start that is stopped or cancelled meanwhile registers nothing. */
  async start(request: KrokoStartRequest): Promise<WhisperStreamingBeginEvent> {
    const { sessionId, modelPaths } = request
    if (this.#session) log.info(`reclaiming stale session ${this.#session.sessionId} on start of ${sessionId}`)
    void this.releaseActive()
    assertModelFilesExist(modelPaths)
    const start: Start = { sessionId }
    const begin = { sessionId, id: randomUUID() }
    this.#starting = start
    try {
      await this.#load(start, modelPaths)
    } catch (error) {
      if (this.#starting === start) {
        this.#starting = null
        throw error
      }
    }
    if (this.#starting === start && start.worker) this.#register(request, begin, start.worker)
    else log.info(`session ${sessionId} was stopped while starting; not registering it.`)
    return begin
  }

  isActive(sessionId?: string): boolean {
    return this.#session !== null && (sessionId === undefined || this.#session.sessionId === sessionId)
  }

  /** Takes 16 kHz mono signed 16-bit samples. */
  pushPcm(sessionId: string, pcm: ArrayBuffer | ArrayBufferView): void {
    const session = this.#session
    if (session?.sessionId !== sessionId || session.closing || pcm.byteLength < 2) return
    const bytes = ArrayBuffer.isView(pcm)
      ? new Uint8Array(pcm.buffer, pcm.byteOffset, pcm.byteLength).slice()
      : new Uint8Array(pcm)
    session.samplesReceived += bytes.length >> 1
    session.worker.post({ type: 'pcm', pcm: bytes })
  }

  /** The last words are emitted before it resolves. */
  async stop(sessionId: string): Promise<WhisperStreamingTerminationEvent> {
    if (this.#starting?.sessionId === sessionId) {
      void this.#abandonStart()
      throw new AppError('CANCELLED', `Kroko session ${sessionId} was still starting`)
    }
    const session = this.#session
    if (session?.sessionId !== sessionId) throw new AppError('NOT_FOUND', `no active Kroko session: ${sessionId}`)
    session.closing ??= this.#finish(session)
    return session.closing
  }

  /** Ends the session, or its start, without its last words and without a termination. */
  async cancel(sessionId: string): Promise<void> {
    if (this.#starting?.sessionId === sessionId || this.isActive(sessionId)) await this.releaseActive()
  }

  /** Cancels whatever runs or starts, and returns the id of the session that ran. */
  async releaseActive(): Promise<string | null> {
    const session = this.#session
    await Promise.all([this.#abandonStart(), session && this.#cleanUp(session)])
    return session?.sessionId ?? null
  }

  /** At quit. */
  async dispose(): Promise<void> {
    this.dropPrewarm()
    await this.releaseActive()
  }

  async #load(start: Start, modelPaths: KrokoModelPaths): Promise<void> {
    const prewarmed = this.#prewarmed.take(modelPaths)
    if (prewarmed) {
      start.worker = prewarmed.worker
      // A failure was logged by the prewarm, and its worker is gone.
      await prewarmed.loaded.catch(() => {})
      if (prewarmed.worker.isRunning) return log.info(`session ${start.sessionId} reused the prewarmed model`)
      if (this.#starting !== start) return
    }
    const { worker, loaded } = loadWorker(modelPaths, this.needs)
    start.worker = worker
    await loaded
  }

  async #abandonStart(): Promise<void> {
    const worker = this.#starting?.worker
    this.#starting = null
    await worker?.kill()
  }

  #register(request: KrokoStartRequest, begin: WhisperStreamingBeginEvent, worker: KrokoWorker): void {
    const turns = new UtteranceTurns(begin)
    const counts = { startedAtMs: performance.now(), samplesReceived: 0, earlierSec: 0, restartableFromMs: 0 }
    const session: Session = { ...request, worker, turns, ...counts, heard: null, isCounted: true }
    this.#starting = null
    this.#session = session
    this.#listenTo(session)
    this.needs.activity.beginLocalTranscription({ live: true })
    this.emit('begin', begin)
    const data = { sessionId: request.sessionId, modelId: request.modelId }
    addBreadcrumb({ category: 'live_kroko', level: 'info', message: 'live_kroko_begin', data })
  }

  #listenTo(session: Session): void {
    const { worker } = session
    worker.on('message', (reply) => this.#session === session && this.#handleReply(session, reply))
    worker.on('exit', (exit) => this.#session === session && this.#handleExit(session, exit))
  }

  #handleReply(session: Session, reply: KrokoReply): void {
    const { sessionId, turns, earlierSec } = session
    if (reply.type === 'partial' || reply.type === 'final') {
      const utterance = { text: reply.text, start: reply.start + earlierSec, end: reply.end + earlierSec }
      session.heard = reply.type === 'partial' ? utterance : null
      const changed = reply.type === 'partial' ? [turns.partial(utterance)] : turns.final(utterance)
      for (const turn of changed) this.emit('turn', turn)
    } else if (reply.type === 'error') {
      log.warn(`worker error in session ${sessionId}: ${reply.message}`)
      this.emit('error', { sessionId, code: 'KROKO_DECODE_FAILED', message: reply.message })
    }
  }

  #handleExit(session: Session, { exitCode, signal }: WorkerExit): void {
    this.#commitHeard(session)
    if (session.closing) return void this.#endActivity(session)
    const { sessionId, modelId } = session
    const code = exitCode ?? signal
    const message = `Kroko worker exited during the session (code ${code})`
    log.warn(message)
    const data = { code, modelId }
    addBreadcrumb({ category: 'live_kroko', level: 'warning', message: 'live_kroko_worker_exited', data })
    if (performance.now() >= session.restartableFromMs) return void this.#restart(session)
    // The page takes this error for the end and may never call `stop`.
    this.#endActivity(session)
    this.emit('error', { sessionId, code: 'KROKO_WORKER_EXITED', message })
  }

  /** The page would end the whole recording. What is said until the model is loaded again waits in the new worker. */
  #restart(session: Session): void {
    const { worker, loaded } = loadWorker(session.modelPaths, this.needs)
    session.worker = worker
    session.restartableFromMs = Number.POSITIVE_INFINITY
    session.earlierSec = session.samplesReceived / KROKO_SAMPLE_RATE
    this.#listenTo(session)
    loaded.then(
      () => (session.restartableFromMs = performance.now() + MIN_RUN_MS),
      // Its worker is gone then, which ends the session.
      (error: unknown) => log.warn(`the model was not loaded again: ${errorMessage(error)}`),
    )
  }

  /** The words of an utterance that its worker can't end any more. */
  #commitHeard(session: Session): void {
    const { turns, heard } = session
    session.heard = null
    if (heard?.text) for (const turn of turns.final(heard)) this.emit('turn', turn)
  }

  async #finish(session: Session): Promise<WhisperStreamingTerminationEvent> {
    const { sessionId, language, worker } = session
    const { stopTimeoutMs: timeoutMs = DEFAULT_STOP_TIMEOUT_MS } = this.needs
    try {
      await worker.ask({ type: 'finish' }, ({ type }) => type === 'finished' || undefined, { timeoutMs })
    } catch (error) {
      if (errorCode(error) === 'TIMEOUT') {
        log.warn(`session ${sessionId} did not flush its last words within ${timeoutMs} ms`)
        this.#commitHeard(session)
      }
    }
    const termination = {
      sessionId,
      audio_duration_seconds: session.samplesReceived / KROKO_SAMPLE_RATE,
      session_duration_seconds: (performance.now() - session.startedAtMs) / SECOND,
      ...(language && { language }),
    }
    const wasCancelled = this.#session !== session
    await this.#cleanUp(session)
    if (!wasCancelled) this.emit('termination', termination)
    return termination
  }

  #cleanUp(session: Session): Promise<void> {
    if (this.#session === session) this.#session = null
    this.#endActivity(session)
    return session.worker.kill()
  }

  #endActivity(session: Session): void {
    if (session.isCounted) this.needs.activity.endLocalTranscription({ live: true })
    session.isCounted = false
  }
}

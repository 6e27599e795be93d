import { randomUUID } from 'node:crypto'
import * as jobs from '@main/database/local/llm-queue'
import type { Db } from '@main/database/statements'
import { JobLoop } from '@main/job-loop'
import { combineStops } from '@main/lifecycle'
import { createLogger } from '@node/log'
import { errorCode, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { StagingId } from '@shared/ids'
import type { LlmJobUpdate, LlmJobUpdateEvent } from '@shared/models/language-model'
import type { LlmContextUsage, LlmJobOwner, LlmJobState, LlmQueueJobView } from '@shared/models/llm-job'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { enqueueAndAwait } from './await-job'
import type {
  AwaitedLlmJobRequest,
  JobPatience,
  LlmJobRequest,
  LlmJobResult,
  LlmQueueWorker,
  WrittenAnswer,
} from './job'

const log = createLogger('OfflineLLMQueue')

const CLIENT_JOB_ID_RE = /^[\w-]{8,64}$/
/** How often jobs that have to wait look whether they still do. */
const CLAIM_RETRY_MS = 5 * SECOND

export interface QueueDeps {
  db: Db
  worker: LlmQueueWorker
  isLiveMeetingActive(): boolean
  /** Whether a job for this model may start beside the transcriptions that are running. */
  mayClaim(llmModelId: string): Promise<boolean>
  residentModelId(): string | null
}

type QueueEvents = {
  'job-update': [event: LlmJobUpdateEvent]
  /** How much of a long transcript the job has read. */
  'parts-progress': [jobId: string, percent: number]
}

interface OpenJob {
  jobId: string
  userId: LlmJobOwner
  source: string
}

interface Run {
  job: OpenJob
  startedAt: Milliseconds
  cancel?: { failWith?: string }
  isRequeued?: boolean
  contextUsage?: LlmContextUsage
}

type Ending = LlmJobUpdate & { type: 'complete' | 'failed' | 'cancelled' | 'requeued' }

/** Runs the jobs of the language model one at a time: the model in memory first, then by priority, then by age. */
export class OfflineLLMQueue extends Emitter<QueueEvents> {
  readonly #db: Db
  /** Kept beside the rows, so that a job still ends for its caller when its row is deleted or can't be written. */
  readonly #open = new Map<string, OpenJob>()
  /** By job. Lost at a quit, like the jobs themselves. */
  readonly #written = new Map<string, WrittenAnswer[]>()
  readonly #holds = new Set<symbol>()
  readonly #loop = new JobLoop('[OfflineLLMQueue] the next job', (signal) => this.#runNext(signal))
  #run: Run | null = null
  #lastProgressAt = 0

  /** Fails the jobs that an earlier process left behind. */
  constructor(private readonly deps: QueueDeps) {
    super()
    this.#db = deps.db
    const { inFlight, pending } = jobs.recoverOrphanedLlmJobRows(this.#db)
    if (inFlight + pending > 0) log.info(`failed ${inFlight} in-flight and ${pending} pending jobs of an earlier run`)
  }

  /** Calls `onJobId` before the job's first event. */
  enqueue(request: LlmJobRequest, onJobId?: (jobId: string) => void): { jobId: string; position: number } {
    const { userId, source, payload, jobId: wanted = '' } = request
    const jobId = CLIENT_JOB_ID_RE.test(wanted) && !jobs.hasLlmJob(this.#db, wanted) ? wanted : randomUUID()
    const job = { jobId, userId, source }
    jobs.insertLlmJob(this.#db, { id: jobId, userId, source, payload })
    this.#open.set(jobId, job)
    const position = this.#computePosition(job)
    onJobId?.(jobId)
    if (this.#open.has(jobId)) this.#announce(job, { type: 'enqueued', position })
    this.claimSoon()
    return { jobId, position }
  }

  /** Resolves when the job has ended. Never rejects. */
  enqueueAndAwait(request: AwaitedLlmJobRequest): Promise<LlmJobResult> {
    return enqueueAndAwait(this, request)
  }

  /** A running job ends when its worker returns. With `failWith` it ends as failed, with that text. */
  cancel(jobId: string, userId: LlmJobOwner, { failWith }: { failWith?: string } = {}): boolean {
    const job = this.#open.get(jobId)
    if (job?.userId !== userId) return false
    if (this.#run?.job.jobId !== jobId) {
      this.#end(job, cancelEnding(failWith))
    } else if (!this.#run.cancel) {
      this.#run.cancel = { failWith }
      this.#loop.cancelRunning()
      this.#announce(job, { type: 'cancelling' })
    }
    return true
  }

  failPending(jobId: string, userId: LlmJobOwner, errorText: string): boolean {
    return this.#run?.job.jobId !== jobId && this.cancel(jobId, userId, { failWith: errorText })
  }

  cancelJobsOfRecording(stagingId: StagingId): void {
    for (const { jobId, userId } of [...this.#open.values()]) {
      if (this.getStatus(jobId)?.payload.clientStagingId === stagingId) this.cancel(jobId, userId)
    }
  }

  /** Stops the running job, which later goes on after the last whole answer of the model. Returns its id. */
  requeueRunning(reason: string): string | null {
    if (!this.#run) return null
    log.info(`job ${this.#run.job.jobId} goes back to waiting: ${reason}`)
    this.#run.isRequeued = true
    this.#loop.cancelRunning()
    return this.#run.job.jobId
  }

  /** Resolves when the running job has ended, and at the latest when it has run for as long again. */
  async letRunningJobEnd({ atMostMs, signal }: JobPatience): Promise<void> {
    const run = this.#run
    if (!run || signal.aborted) return
    await new Promise<void>((resolve) => {
      const settle = () => {
        stop()
        resolve()
      }
      const timer = setTimeout(settle, Math.min(atMostMs, performance.now() - run.startedAt))
      signal.addEventListener('abort', settle)
      const stop = combineStops(
        () => clearTimeout(timer),
        () => signal.removeEventListener('abort', settle),
        this.on('job-update', () => this.#run === run || settle()),
      )
    })
  }

  /** No job starts until the returned function is called. */
  holdClaims(): () => void {
    const hold = Symbol()
    this.#holds.add(hold)
    return () => {
      if (this.#holds.delete(hold)) this.claimSoon()
    }
  }

  /** Call it when something that kept jobs waiting has ended. */
  claimSoon(): void {
    this.#loop.wake()
  }

  list(userId: LlmJobOwner): LlmQueueJobView[] {
    return jobs.listLlmJobs(this.#db, userId)
  }

  getStatus(jobId: string): LlmQueueJobView | null {
    const row = jobs.getLlmJob(this.#db, jobId)
    if (!row) return null
    if (row.state === 'pending') return jobs.rowToView(row, this.#computePosition({ jobId, userId: row.user_id }))
    return jobs.rowToView(row, row.state === 'in_flight' ? 0 : null)
  }

  /** Waiting and running jobs of all users. */
  activeCount(): number {
    return this.#open.size
  }

  hasRunningJob(): boolean {
    return this.#run !== null
  }

  /** Whether a job runs and has shown no progress for this long. */
  isStuckFor(ms: number): boolean {
    return this.#run !== null && performance.now() - this.#lastProgressAt >= ms
  }

  peekPendingModelId(): string | null {
    return this.#peek()?.payload.llmModelId ?? null
  }

  /** At quit. The rows of unfinished jobs are failed at the next start. */
  dispose(): void {
    void this.#loop.stop()
  }

  async #runNext(signal: AbortSignal): Promise<boolean> {
    this.#cancelJobsWithoutRow()
    const llmModelId = this.#isPaused() ? null : this.peekPendingModelId()
    if (llmModelId === null || !(await this.deps.mayClaim(llmModelId))) {
      if (this.#open.size > 0) this.#loop.wake(CLAIM_RETRY_MS)
      return false
    }
    // While the gate was asked, a meeting may have begun and jobs may have come and gone.
    const next = this.#isPaused() ? null : this.#peek()
    if (next?.payload.llmModelId === llmModelId) await this.#runJob(next, signal)
    return true
  }

  async #runJob({ jobId, userId, source, payload }: LlmQueueJobView, signal: AbortSignal): Promise<void> {
    const run: Run = { job: { jobId, userId, source }, startedAt: performance.now() }
    this.#run = run
    const ending = await this.#callWorker(run, payload, signal).catch((error: unknown) => endingAfterError(run, error))
    this.#run = null
    if (!this.#loop.isStopped) this.#end(run.job, ending, run.contextUsage)
  }

  async #callWorker(run: Run, payload: LlmQueueJobView['payload'], abortSignal: AbortSignal): Promise<Ending> {
    const { job } = run
    const report = (update: LlmJobUpdate) => {
      this.#lastProgressAt = performance.now()
      if (!this.#loop.isStopped) this.#announce(job, update)
    }
    if (!jobs.claimLlmJob(this.#db, job.jobId)) return { type: 'cancelled' }
    report({ type: 'running' })
    const written = this.#written.get(job.jobId) ?? []
    this.#written.set(job.jobId, written)
    const answer = await this.deps.worker({
      ...job,
      payload,
      abortSignal,
      written,
      onToken: (chunk) => chunk && report({ type: 'progress', chunk }),
      onGenerationProgress: (progress) => report({ type: 'generation-progress', ...progress }),
      onPartsProgress: (percent) => this.emit('parts-progress', job.jobId, percent),
      onContextUsage: (usage) => {
        run.contextUsage = { ...run.contextUsage, ...usage }
        if (usage.truncated) logTruncation(job, usage)
      },
    })
    return { type: 'complete', ...answer }
  }

  #end(job: OpenJob, ending: Ending, contextUsage?: LlmContextUsage): void {
    if (ending.type === 'failed') log.error(`job ${job.jobId} failed: ${ending.errorText}`)
    const isWritten = this.#writeEnding(job, ending, contextUsage)
    const final: Ending = ending.type === 'requeued' && !isWritten ? { type: 'cancelled' } : ending
    if (final.type !== 'requeued') {
      this.#open.delete(job.jobId)
      this.#written.delete(job.jobId)
    }
    this.#announce(job, final)
    this.#broadcastPositionUpdates(job.userId)
  }

  /** On a full disk the caller still gets its answer. */
  #writeEnding({ jobId }: OpenJob, ending: Ending, contextUsage?: LlmContextUsage): boolean {
    const state: LlmJobState = ending.type === 'requeued' ? 'pending' : ending.type
    try {
      return jobs.setJobStatus(this.#db, jobId, state, {
        ...(ending.type === 'complete' && { resultText: ending.text, elapsedMs: ending.elapsedMs }),
        ...(ending.type === 'failed' && { errorText: ending.errorText }),
        contextUsage,
      })
    } catch (error) {
      log.error(`could not store the end of job ${jobId}:`, error)
      return false
    }
  }

  #cancelJobsWithoutRow(): void {
    for (const { jobId, userId } of [...this.#open.values()]) {
      if (!jobs.hasLlmJob(this.#db, jobId)) this.cancel(jobId, userId)
    }
  }

  #isPaused(): boolean {
    return this.#loop.isStopped || this.#holds.size > 0 || this.deps.isLiveMeetingActive()
  }

  #peek(): LlmQueueJobView | null {
    const row = jobs.getNextLlmJob(this.#db, [...this.#open.keys()], this.deps.residentModelId())
    return row && jobs.rowToView(row, 0)
  }

  #computePosition({ jobId, userId }: Omit<OpenJob, 'source'>): number {
    return jobs.listPendingLlmJobIds(this.#db, userId).indexOf(jobId) + Number(this.hasRunningJob())
  }

  #broadcastPositionUpdates(userId: LlmJobOwner): void {
    for (const [index, jobId] of jobs.listPendingLlmJobIds(this.#db, userId).entries()) {
      const job = this.#open.get(jobId)
      if (job) this.#announce(job, { type: 'position-changed', position: index + Number(this.hasRunningJob()) })
    }
  }

  #announce(job: OpenJob, update: LlmJobUpdate): void {
    this.emit('job-update', { ...job, ...update })
  }
}

/** A cancel wins over a requeue. A job whose model was unloaded under it waits and runs again. */
function endingAfterError({ cancel, isRequeued }: Run, error: unknown): Ending {
  const isInterrupted = isRequeued || errorCode(error) === 'LLM_DISPOSED'
  if (isInterrupted && !cancel) return { type: 'requeued' }
  if (isInterrupted || /aborted/i.test(errorMessage(error))) return cancelEnding(cancel?.failWith)
  return { type: 'failed', errorText: errorMessage(error) }
}

function cancelEnding(failWith?: string): Ending {
  return failWith ? { type: 'failed', errorText: failWith } : { type: 'cancelled' }
}

function logTruncation(
  { jobId, source }: OpenJob,
  { promptTokens, contextTokens, droppedTokens }: LlmContextUsage,
): void {
  log.warn(
    `job ${jobId} (${source}) has ${promptTokens} prompt tokens for a context of ${contextTokens}: ${droppedTokens} were dropped from the start of the transcript, which is recorded on its row`,
  )
}

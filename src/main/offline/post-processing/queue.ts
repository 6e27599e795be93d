/*
 * Keeps a stored queue of changes to transcripts and works through it one job at a time. A new or
 * retried job is written to the database, announced as pending, and the loop is woken; the loop
 * then claims a row, hands it to the injected `run` and stores how it ended. Listeners follow
 * along through the `status` event. The database row and the in-memory `#run` are the shared
 * state: a cancel, a progress report and the shutdown compare against them to find out whether a
 * job is still theirs to touch.
 */
import { randomUUID } from 'node:crypto'
import type {
  PostProcessingJobView,
  PostProcessingStatus,
  PostProcessingStatusEvent,
} from '@bridge/namespaces/post-processing'
import type { ToggleResult } from '@bridge/namespaces/transcript'
import * as jobs from '@main/database/local/post-processing-queue'
import type { Db } from '@main/database/statements'
import { JobLoop } from '@main/job-loop'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { UserId } from '@shared/ids'
import { DAY, type Seconds } from '@shared/time/durations'
import { computeEtaSeconds } from './estimate'
import { readToggles } from './toggles-json'

const log = createLogger('PostProcessingQueue')

/** A fast model would otherwise flood the pages and the database. */
const PROGRESS_WRITE_THROTTLE_PCT = 5

const RECENT_JOB_COUNT = 10
/**
 * Ended rows older than 30 days are deleted when a queue is constructed, and not again during its
 * lifetime.
 */
const ENDED_JOB_MAX_AGE_MS = 30 * DAY

interface NewJob {
  transcriptId: string
  userId: UserId
  togglesJson: string
  targetLanguage?: string | null
  displayName?: string | null
  sourceText?: string | null
}

/**
 * What the queue needs from outside. A job fails both when `run` resolves with `ok: false` and
 * when it rejects with anything but a cancellation. A null duration only means that progress is
 * announced without a remaining time.
 */
interface QueueDeps {
  db: Db
  /** Rejects after an abort. */
  run(job: jobs.PostProcessingRow, signal: AbortSignal, onProgress: (percent: number) => void): Promise<ToggleResult>
  resolveAudioDurationSeconds(userId: UserId, transcriptId: string): Seconds | null
}

/**
 * The in-memory side of the claimed job. `percent` is the last progress that was passed on, not
 * the last one reported, and `etaSeconds` is the estimate for the whole job, not what remains of
 * it.
 */
interface Run {
  job: jobs.PostProcessingRow
  signal: AbortSignal
  percent: number
  etaSeconds: Seconds | null
}

/**
 * The status is required; the other fields given here replace the defaults that `#announce` fills
 * in.
 */
type Update = Pick<PostProcessingStatusEvent, 'status'> & Partial<PostProcessingStatusEvent>

interface RetryCandidate {
  userId: string
  status: PostProcessingStatus
  retryCount: number
}

/** A cancelled job was not wanted any more, and its text is gone. */
const RETRYABLE_STATUSES: readonly PostProcessingStatus[] = ['failed']

/** Applies changes to transcripts one job at a time, in their order of arrival, whoever queued them. */
export class PostProcessingQueue extends Emitter<{ status: [event: PostProcessingStatusEvent, userId: UserId] }> {
  readonly #loop = new JobLoop('[PostProcessingQueue] the next job', (signal) => this.#runNext(signal))
  /**
   * Set from the claim of a job until its end has been handled, and null in between.
   */
  #run: Run | null = null

  /** Fails the jobs that an earlier process left running. Those that it left waiting start with `start`. */
  constructor(private readonly deps: QueueDeps) {
    super()
    const failed = this.recoverCrashedJobs()
    if (failed > 0) log.info(`failed ${failed} jobs of an earlier run`)
    jobs.deletePostProcessingJobsEndedBefore(deps.db, Date.now() - ENDED_JOB_MAX_AGE_MS)
  }

  /** The job starts after the caller has heard its id. */
  enqueue({ transcriptId, userId, togglesJson, targetLanguage, displayName, sourceText }: NewJob): string {
    const job = {
      id: randomUUID(),
      transcript_id: transcriptId,
      user_id: userId,
      toggles_json: togglesJson || '{}',
      target_language: targetLanguage ?? null,
      display_name: displayName ?? null,
      source_text: sourceText ?? '',
    }
    // The row has to be stored before the loop is woken, because the loop finds its work by
    // claiming rows and is not handed this object.
    jobs.insertPostProcessingJob(this.deps.db, job)
    this.#announce(job, { status: 'pending' })
    this.#loop.wake()
    return job.id
  }

  /** Returns false for a job that has ended or is not the user's. */
  cancel(id: string, userId: UserId): boolean {
    const job = jobs.getPostProcessingJob(this.deps.db, id)
    if (job && job.user_id !== userId) {
      log.warn(`cancel rejected: queueItemId=${id} user=${userId} owner=${job.user_id}`)
      return false
    }
    // A missing job gives false too, so callers can't tell it from one that had already ended.
    return job !== null && this.#cancelJob(job)
  }

  /** For a recording that is being deleted, under any of its ids. Its rows are deleted with it. */
  cancelJobsOfRecording(userId: UserId, ids: string[]): void {
    for (const job of jobs.listPostProcessingJobs(this.deps.db, userId, 0)) {
      if (ids.includes(job.transcript_id)) this.#cancelJob(job)
    }
  }

  /**
   * Checks the stored row with `decidePostProcessingRetry` and puts the same job back under its
   * old id, with the higher retry count. A refusal changes nothing and is returned as it is.
   */
  retry(id: string, userId: UserId): ReturnType<typeof decidePostProcessingRetry> {
    const job = jobs.getPostProcessingJob(this.deps.db, id)
    const candidate = job && { userId: job.user_id, status: job.status, retryCount: job.retry_count }
    const decision = decidePostProcessingRetry(candidate, userId)
    if (!job || !decision.ok) return decision
    // Waking and announcing depend on the store confirming the requeue. The decision is returned
    // either way.
    if (jobs.requeuePostProcessingJob(this.deps.db, id, 'failed', decision.nextRetryCount)) {
      this.#announce(job, { status: 'pending' })
      this.#loop.wake()
    }
    return decision
  }

  listForUser(userId: UserId): PostProcessingJobView[] {
    return jobs.listPostProcessingJobs(this.deps.db, userId, RECENT_JOB_COUNT).map(toView)
  }

  getJob(id: string, userId: UserId): PostProcessingJobView | null {
    const job = jobs.getPostProcessingJob(this.deps.db, id)
    return job?.user_id === userId ? toView(job) : null
  }

  /**
   * Belongs before the first claim: the constructor calls it while no job of this process can be
   * running.
   */
  recoverCrashedJobs(): number {
    return jobs.failInterruptedPostProcessingJobs(this.deps.db, 'Quorvel was closed while this was running')
  }

  start(): void {
    this.#loop.wake()
  }

  /** At quit. The running job starts anew at the next start. */
  dispose(): void {
    // The row goes back to waiting before the loop stops. Once the loop counts as stopped, `#end`
    // refuses to write, so the aborted run can't mark the requeued job as cancelled.
    if (this.#run) jobs.requeuePostProcessingJob(this.deps.db, this.#run.job.id, 'running')
    void this.#loop.stop()
  }

  /**
   * One turn of the loop. It resolves to false when no job could be claimed and to true after a
   * job was handled, whether that succeeded or failed; errors of `run` are turned into an end
   * status here.
   */
  async #runNext(signal: AbortSignal): Promise<boolean> {
    const job = jobs.claimNextPostProcessingJob(this.deps.db)
    if (!job) return false
    const run: Run = { job, signal, percent: 0, etaSeconds: this.#estimate(job) }
    this.#run = run
    this.#announceProgress(run)
    try {
      const result = await this.deps.run(job, signal, (percent) => this.#setProgress(run, percent))
      if (result.ok) this.#end(job, { status: 'completed', result, progressPct: 100 })
      else this.#end(job, { status: 'failed', errorMessage: result.error })
    } catch (error) {
      // After `#cancelJob` the row has already ended, so the `#end` below returns false and no
      // second event goes out. The check matters for aborts and `CANCELLED` errors that come from
      // elsewhere.
      const isCancelled = signal.aborted || (error instanceof AppError && error.code === 'CANCELLED')
      this.#end(job, isCancelled ? { status: 'cancelled' } : { status: 'failed', errorMessage: errorMessage(error) })
    }
    this.#run = null
    return true
  }

  #setProgress(run: Run, percent: number): void {
    const whole = Math.min(100, Math.max(0, Math.round(percent)))
    // From 10, a report of 14 is dropped and 15 is passed on. 100 gets through once even when the
    // step is smaller, as from 97. Lower values are dropped, so the progress doesn't run
    // backwards.
    const isDue = whole === 100 ? run.percent < 100 : whole >= run.percent + PROGRESS_WRITE_THROTTLE_PCT
    // A late report from a run that was aborted or has been replaced must not touch the row or the
    // pages.
    if (!isDue || run.signal.aborted || this.#run !== run) return
    run.percent = whole
    jobs.setPostProcessingProgress(this.deps.db, run.job.id, whole)
    this.#announceProgress(run)
  }

  #announceProgress({ job, percent, etaSeconds }: Run): void {
    // An estimate of 200 seconds at 25 percent leaves 200 * 0.75 = 150. This scales the first
    // estimate and does not measure the actual speed.
    const etaRemainingSeconds = etaSeconds === null ? undefined : Math.ceil(etaSeconds * (1 - percent / 100))
    this.#announce(job, { status: 'running', progressPct: percent, etaRemainingSeconds })
  }

  #cancelJob(job: jobs.PostProcessingRow): boolean {
    // The end is stored before the run is aborted, so that the rejection which follows finds the
    // job already ended. A waiting job needs no abort.
    if (!this.#end(job, { status: 'cancelled' })) return false
    if (this.#run?.job.id === job.id) this.#loop.cancelRunning(new AppError('CANCELLED', 'The job was cancelled'))
    return true
  }

  /** Whoever ends a job first decides how it ended. */
  #end(job: jobs.PostProcessingRow, update: Update & { status: jobs.EndedStatus }): boolean {
    if (this.#loop.isStopped) return false
    const { status, errorMessage = null } = update
    try {
      // False means that the row was not changed, because something else ended it first; then
      // nothing is announced.
      if (!jobs.endPostProcessingJob(this.deps.db, job.id, status, errorMessage)) return false
    } catch (error) {
      // On a full disk the pages still hear how the job ended.
      log.error(`could not store the end of job ${job.id}:`, error)
    }
    if (status === 'failed') log.warn(`job ${job.id} failed: ${errorMessage}`)
    this.#announce(job, update)
    return true
  }

  #estimate({ user_id, transcript_id, toggles_json }: jobs.PostProcessingRow): Seconds | null {
    // The estimate is a convenience, so a failure to read the length is logged and the job runs
    // without one.
    try {
      const duration = this.deps.resolveAudioDurationSeconds(user_id, transcript_id)
      return duration === null ? null : computeEtaSeconds(toggles_json, duration)
    } catch (error) {
      log.warn(`the length of ${transcript_id} could not be read:`, error)
      return null
    }
  }

  /**
   * The update is spread last and wins over the defaults. An update without `progressPct`
   * therefore announces 0, also for a job that failed halfway.
   */
  #announce(job: jobs.NewPostProcessingRow, update: Update): void {
    const event: PostProcessingStatusEvent = {
      queueItemId: job.id,
      transcriptId: job.transcript_id,
      targetLanguage: job.target_language,
      displayName: job.display_name,
      progressPct: 0,
      errorMessage: null,
      ...update,
    }
    this.emit('status', event, job.user_id)
  }
}

function toView(job: jobs.PostProcessingRow): PostProcessingJobView {
  return {
    queueItemId: job.id,
    transcriptId: job.transcript_id,
    userId: job.user_id,
    toggles: readToggles(job.toggles_json),
    targetLanguage: job.target_language,
    displayName: job.display_name,
    sourceText: job.source_text ?? '',
    status: job.status,
    progressPct: job.progress_pct,
    errorMessage: job.error_message,
    retryCount: job.retry_count,
    createdAt: job.created_at,
    updatedAt: job.updated_at,
    startedAt: job.started_at,
    completedAt: job.completed_at,
  }
}

/**
 * Checks existence, then ownership, then status, so another user's job is refused before its
 * status plays a part. A count of 2 becomes 3; a negative or non-finite count is taken as 0 and
 * becomes 1. No upper limit is applied.
 */
export function decidePostProcessingRetry(
  candidate: RetryCandidate | null,
  requestingUserId: string,
): { ok: true; nextRetryCount: number } | { ok: false; code: 'NOT_FOUND' | 'FORBIDDEN' | 'NOT_FAILED' } {
  if (!candidate) return { ok: false, code: 'NOT_FOUND' }
  if (candidate.userId !== requestingUserId) return { ok: false, code: 'FORBIDDEN' }
  if (!RETRYABLE_STATUSES.includes(candidate.status)) return { ok: false, code: 'NOT_FAILED' }
  const count = Number.isFinite(candidate.retryCount) ? Math.max(0, Math.floor(candidate.retryCount)) : 0
  return { ok: true, nextRetryCount: count + 1 }
}

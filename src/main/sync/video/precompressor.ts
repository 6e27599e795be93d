/** Makes the smaller copy of a meeting's screen video soon after the meeting, while the computer has nothing else to do. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { runInBackground } from '@main/background'
import { getDatabase, isDatabaseClosed, isDatabaseUnavailable } from '@main/database/connection'
import { hasQueuedLocalWork } from '@main/database/local/open-work'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import {
  enqueuePrecompress,
  getPrecompress,
  nextPrecompress,
  resetRunningPrecompress,
  setRow,
  type VideoCopyRow,
} from '@main/database/sync/video-copies'
import { isBusy } from '@main/recording/is-recording'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'
import { normalizeSyncLevel } from '@shared/recordings/levels'
import { normalizeSyncVideoQuality, type SyncVideoQuality } from '@shared/recordings/sync-video'
import { HOUR, MINUTE, SECOND } from '@shared/time/durations'
import { attachedScreenVideoOf } from '../recordings/legs'
import { transferEvents } from '../transfer-events'
import { makeCopy, sweepPrecompressCache } from './copies'

/**
 * Log lines of the code below go under this name.
 */
const log = createLogger('sync-video-precompress')

/**
 * A tick that finds a copy running, or the processor wanted elsewhere, returns at once, so this is
 * also the pause between two attempts at a waiting job.
 */
const PRECOMPRESS_TICK_MS = 30 * SECOND
const PRECOMPRESS_SWEEP_MS = 6 * HOUR
/** The summary of the meeting goes first, and the person may still change the recording. */
const PRECOMPRESS_SETTLE_MS = MINUTE
/** Work that has stood still for longer was forgotten. */
const BUSY_ROW_STALE_MS = 6 * HOUR

/**
 * Stored as the row's error text by both ways of cancelling, that of a waiting job in `cancel` and
 * that of a running one in `#make`.
 */
const CANCELLED = 'cancelled on this computer'

/**
 * What the rest of the class may touch of the one copy being made: `stop` and `cancel` abort it,
 * `waitFor` listens to it and awaits its end.
 */
interface Run {
  clientStagingId: StagingId
  controller: AbortController
  /**
   * Tells the person's cancel from the abort by `stop`. Both abort the same controller, but only
   * the cancel may mark the row as cancelled.
   */
  isCancelled: boolean
  /**
   * Filled by `waitFor`, one entry for each waiting caller that wants progress, and taken out
   * again when its wait ends.
   */
  listeners: Set<(fraction: number) => void>
  /**
   * Settles after `#make` has finished its bookkeeping and `#current` is free again, not merely
   * when the copying ends.
   */
  done: Promise<void>
}

/**
 * Aborting this signal ends only the caller's wait; the copy itself has its own controller and
 * goes on.
 */
export interface WaitOptions {
  onProgress?(fraction: number): void
  signal: AbortSignal
}

/**
 * At most one copy runs at a time, held in `#current`. Jobs live in the database and go from
 * 'pending' to 'running' in `tick`, which hands them to `#make`. `start` must come before any work
 * happens by itself, and after `stop` an object makes no more copies, since nothing sets
 * `#isStopped` back.
 */
export class SyncVideoPrecompressor {
  readonly #settleMs: number
  readonly #timers: NodeJS.Timeout[] = []
  #current: Run | null = null
  #isStopped = false

  /**
   * A shorter settling time can be passed in, for instance 0 to let a job be taken without the
   * minute's wait.
   */
  constructor({ settleMs = PRECOMPRESS_SETTLE_MS } = {}) {
    this.#settleMs = settleMs
  }

  start(): void {
    // Must come before the timers: once `tick` can run, a row in the state 'running' may be one
    // that this very process has claimed.
    resetRunningPrecompress(getDatabase())
    const every = (periodMs: number, label: string, work: () => unknown) => {
      const timer = setInterval(() => runInBackground(`[sync-video-precompress] ${label}`, work), periodMs)
      // Unreferenced, so that a waiting timer alone does not keep the process alive.
      this.#timers.push(timer.unref())
    }
    // The database is checked at each run, not once at the start, because it may close or become
    // unavailable between two sweeps.
    const sweep = () => isUsable() && sweepPrecompressCache(getDatabase())
    every(PRECOMPRESS_TICK_MS, 'the queue', () => this.tick())
    every(PRECOMPRESS_SWEEP_MS, 'the sweep', sweep)
    // The interval fires for the first time only after six hours, so one sweep is run straight
    // away.
    runInBackground('[sync-video-precompress] the sweep', sweep)
  }

  /** The copy that is being made is made again after the next start. */
  async stop(): Promise<void> {
    // Set before the abort, so that no tick can claim another job while this one winds down.
    this.#isStopped = true
    for (const timer of this.#timers) clearInterval(timer)
    this.#current?.controller.abort()
    // The run still writes to the database and emits its last event after the abort; whoever stops
    // us can rely on that being over.
    await this.#current?.done
  }

  /**
   * Queues the video that a recording has just got. Without `requeue` only one that never was. One that the person keeps
   * on this computer gets no copy for the cloud: should they send it after all, it is made then.
   */
  async queueAfterAttach(db: Db, row: OfflineSyncRow, requeue: boolean): Promise<boolean> {
    const { client_staging_id: clientStagingId, user_id: userId } = row
    try {
      if (normalizeSyncLevel(row.sync_scope, 'local') === 'local') return false
      // Without `requeue` a row in any state blocks, also a cancelled or failed one, so that a
      // cancel by the person is not undone.
      if (!isSwitchedOn(db) || (!requeue && getPrecompress(db, clientStagingId))) return false
      const video = await attachedScreenVideoOf(row)
      if (!video || !enqueuePrecompress(db, { clientStagingId, userId, videoPath: video.videoPath })) return false
      log.info(`${clientStagingId}: queued the video copy for sync`)
      return true
    } catch (error) {
      // A failure here ends in false and a log line, never in a rejection: the recording itself
      // does not depend on the copy.
      log.warn(`${clientStagingId}: could not queue the video copy:`, errorMessage(error))
      return false
    }
  }

  /** Makes the copy that has waited the longest, unless something else wants the processor. */
  async tick(now = Date.now()): Promise<void> {
    // Nothing is awaited between this check and the setting of `#current`, so two overlapping
    // ticks cannot both start a copy.
    if (this.#isStopped || this.#current || !isUsable()) return
    const db = getDatabase()
    if (!isSwitchedOn(db) || isBusy() || hasQueuedLocalWork(db, now - BUSY_ROW_STALE_MS)) return
    const job = nextPrecompress(db, now - this.#settleMs)
    // The job is claimed only if it is still 'pending'; if the claim fails, this tick gives up and
    // the next one looks again.
    if (!job || !setRow(db, job.client_staging_id, { state: 'running' }, 'pending')) return
    const run: Run = {
      clientStagingId: job.client_staging_id,
      controller: new AbortController(),
      isCancelled: false,
      listeners: new Set(),
      done: Promise.resolve(),
    }
    // Set before `#make` is called, which emits its first event synchronously: a listener that
    // cancels in response must already find the run.
    this.#current = run
    // The slot is freed on success and on failure alike, else no later tick would get past its
    // first check.
    run.done = this.#make(db, job, run).finally(() => {
      this.#current = null
    })
    await run.done
  }

  /** Resolves once no copy of this recording is being made. Returns whether one was. */
  async waitFor(stagingId: StagingId, { onProgress, signal }: WaitOptions): Promise<boolean> {
    const run = this.#current
    // A copy of another recording is not waited for, nor is a job that merely waits in the queue.
    if (run?.clientStagingId !== stagingId) return false
    if (onProgress) run.listeners.add(onProgress)
    const aborted = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve(), { once: true }))
    await Promise.race([run.done, ...(signal.aborted ? [] : [aborted])])
    if (onProgress) run.listeners.delete(onProgress)
    // The race also ends when the caller's signal fires; this turns that case into a rejection, so
    // that true means the run is over.
    signal.throwIfAborted()
    return true
  }

  /** The person's own cancel. False when nothing of theirs waits or runs. */
  cancel(db: Db, userId: UserId, stagingId: StagingId): boolean {
    const job = getPrecompress(db, stagingId)
    // Covers a missing job as well, since undefined never equals the user's id.
    if (job?.user_id !== userId) return false
    if (this.#current?.clientStagingId === stagingId) {
      // The flag goes first, because aborting runs listeners at once and `#make` reads the flag to
      // learn why it failed. The 'stopped' event comes from there, not from here.
      this.#current.isCancelled = true
      this.#current.controller.abort()
      return true
    }
    // No run will report on a waiting job, so the row and the event are both dealt with here.
    if (!setRow(db, stagingId, { state: 'cancelled', error_text: CANCELLED }, 'pending')) return false
    transferEvents.emit('video-prep', { clientStagingId: stagingId, userId, status: 'stopped' })
    return true
  }

  async #make(db: Db, job: VideoCopyRow, run: Run): Promise<void> {
    const about = { clientStagingId: job.client_staging_id, userId: job.user_id }
    // Below any real percentage, so that the very first report, 0, is emitted too.
    let shownPercent = -1
    const onProgress = (fraction: number) => {
      // Waiting callers get every fraction, while the event goes out only when the whole percent
      // changes: 0.421 and 0.428 both give 42 and cause one event.
      for (const listener of run.listeners) listener(fraction)
      const percent = Math.floor(fraction * 100)
      if (percent === shownPercent) return
      shownPercent = percent
      transferEvents.emit('video-prep', { ...about, status: 'running', fraction })
    }
    try {
      onProgress(0)
      await makeCopy(db, job, getSyncVideoQuality(db), { signal: run.controller.signal, onProgress })
      transferEvents.emit('video-prep', { ...about, status: 'done' })
    } catch (failure) {
      if (run.isCancelled) setRow(db, about.clientStagingId, { state: 'cancelled', error_text: CANCELLED }, 'pending')
      // The row decides what is reported, not the exception. An abort or a row that is gone counts
      // as stopped; only the state 'failed' is logged and shown as an error.
      if (getPrecompress(db, about.clientStagingId)?.state !== 'failed') {
        transferEvents.emit('video-prep', { ...about, status: 'stopped' })
        return
      }
      const error = errorMessage(failure)
      const consequence = 'the video could not be prepared for sync (Sync to cloud will compress it then)'
      log.error(`${about.clientStagingId}: ${consequence}: ${error}`)
      transferEvents.emit('video-prep', { ...about, status: 'failed', error })
    }
  }
}

/**
 * Read anew for each copy, so a changed setting applies from the next one on.
 */
export function getSyncVideoQuality(db: Db): SyncVideoQuality {
  return normalizeSyncVideoQuality(readSetting(db, 'sync_video_quality'))
}

function isSwitchedOn(db: Db): boolean {
  // On unless switched off: a setting that was never stored counts as on.
  return readSetting(db, 'sync_video_precompress') !== 'false'
}

/**
 * Asked before `getDatabase` in the timed work, which may fire while the database is away.
 */
function isUsable(): boolean {
  return !isDatabaseClosed() && !isDatabaseUnavailable()
}

/*
 * Detects a backup writer whose appends have stopped completing, by checking once a second how
 * long ago the last one finished. The writer feeds in received chunks, finished appends and
 * errors; a tick turns these counters into one stall report, and the next finished append ends the
 * stall. Disk probes run alongside, so that a report carries the last known free space without
 * waiting for a drive that may hang. `stop` has to be called, or the interval keeps running.
 */
import type { WavRecoveryReport, WavStallReport } from '@bridge/namespaces/wav-backups'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { errorCode, errorMessage } from '@shared/errors'
import { MINUTE, SECOND } from '@shared/time/durations'

const DEFAULT_STALL_THRESHOLD_MS = 15 * SECOND
const DEFAULT_TICK_MS = SECOND
const DEFAULT_DISK_PROBE_INTERVAL_MS = MINUTE
const MAX_ERROR_LENGTH = 200

type WavWriterStallPayload = Omit<WavStallReport, 'driveRoot'>

interface StallWatchdogDeps {
  broadcastStalled(report: WavWriterStallPayload): void
  broadcastRecovered(report: WavRecoveryReport): void
  /** A paused recording sends nothing, which is no stall. */
  isPaused(): boolean
  probeDiskFree(): Promise<number>
}

/** Watches one writer from its creation until `stop`, and reports once for each time that its appends stop completing. */
export class WavWriterStallWatchdog {
  readonly #ticker = setInterval(() => this.#tick(), DEFAULT_TICK_MS)
  readonly #received = { chunks: 0, bytes: 0, lastAt: null as number | null }
  readonly #written = { chunks: 0, bytes: 0, lastDurationMs: -1, maxDurationMs: -1 }
  readonly #errors = { count: 0, first: null as string | null }
  /**
   * `startedAt` is set only while a probe runs. A failed probe still sets `doneAt`, with
   * `freeBytes` null.
   */
  readonly #disk = { freeBytes: null as number | null, doneAt: null as number | null, startedAt: null as number | null }
  /**
   * Starts at creation, so a writer that never completes an append is reported too, after 15
   * seconds.
   */
  #lastWriteAt = performance.now()
  #isStalled = false

  constructor(
    private readonly sessionId: string,
    private readonly deps: StallWatchdogDeps,
  ) {
    void this.#probeDisk()
  }

  noteChunkReceived(bytes: number): void {
    this.#received.chunks++
    this.#received.bytes += bytes
    this.#received.lastAt = performance.now()
  }

  noteWrite(bytes: number, durationMs: number): void {
    // Must be taken before the time is reset. It counts from the last write and not from the
    // report: a write at 0 s, a report at 15 s and the next write at 40 s give 40,000.
    const stalledForMs = ageOf(this.#lastWriteAt)
    this.#lastWriteAt = performance.now()
    this.#written.chunks++
    this.#written.bytes += bytes
    this.#written.lastDurationMs = durationMs
    this.#written.maxDurationMs = Math.max(this.#written.maxDurationMs, durationMs)
    if (!this.#isStalled) return
    this.#isStalled = false
    this.#leaveBreadcrumb('wav_writer_stalled.recovered', { stalledForMs })
    this.deps.broadcastRecovered({ sessionId: this.sessionId, stalledForMs })
  }

  /** Returns true for the first error only. */
  noteAppendError(error: unknown): boolean {
    if (++this.#errors.count > 1) return false
    this.#errors.first = describe(error)
    this.#leaveBreadcrumb('wav_writer_append_error', { error: this.#errors.first })
    return true
  }

  stop(): void {
    clearInterval(this.#ticker)
    // A probe that finishes after this leaves no stall breadcrumb.
    this.#isStalled = false
  }

  #tick(): void {
    if (ageOf(this.#disk.doneAt) >= DEFAULT_DISK_PROBE_INTERVAL_MS) void this.#probeDisk()
    if (this.#isStalled) return
    // Moves the start of the count along while paused, so that a full 15 seconds must pass after
    // the resume. A stall that was already reported outlasts a pause, because the check above
    // returns first.
    if (this.deps.isPaused()) this.#lastWriteAt = performance.now()
    if (ageOf(this.#lastWriteAt) < DEFAULT_STALL_THRESHOLD_MS) return
    // Set before the probe below, which leaves its breadcrumb only during a stall.
    this.#isStalled = true
    // Built before the new probe starts, so its free space is that of the last finished probe.
    const report = this.#report()
    this.#leaveBreadcrumb('wav_writer_stalled', { ...report })
    void this.#probeDisk()
    this.deps.broadcastStalled(report)
  }

  #report(): WavWriterStallPayload {
    // A failed append is no longer pending, but its bytes stay so: of three 4-byte chunks, one
    // written and two failed give 0 pending appends and 8 pending bytes.
    return {
      lastWriteAgeMs: ageOf(this.#lastWriteAt),
      sessionId: this.sessionId,
      lastChunkAgeMs: ageOf(this.#received.lastAt),
      chunksReceived: this.#received.chunks,
      chunksWritten: this.#written.chunks,
      bytesWritten: this.#written.bytes,
      appendErrorCount: this.#errors.count,
      firstAppendError: this.#errors.first,
      pendingAppends: this.#received.chunks - this.#written.chunks - this.#errors.count,
      pendingBytes: this.#received.bytes - this.#written.bytes,
      lastAppendDurationMs: this.#written.lastDurationMs,
      maxAppendDurationMs: this.#written.maxDurationMs,
      diskFreeBytes: this.#disk.freeBytes,
      diskProbeAgeMs: ageOf(this.#disk.doneAt),
      diskProbePendingMs: ageOf(this.#disk.startedAt),
    }
  }

  /** One at a time: on a drive that hangs, the age of the probe is the finding. */
  async #probeDisk(): Promise<void> {
    if (this.#disk.startedAt !== null) return
    this.#disk.startedAt = performance.now()
    const diskFreeBytes = await this.deps.probeDiskFree().catch(() => null)
    // Read before `startedAt` is cleared, since the age of null is -1.
    const probeMs = ageOf(this.#disk.startedAt)
    Object.assign(this.#disk, { freeBytes: diskFreeBytes, doneAt: performance.now(), startedAt: null })
    if (this.#isStalled) this.#leaveBreadcrumb('wav_writer_stalled.disk', { diskFreeBytes, probeMs })
  }

  #leaveBreadcrumb(message: string, data: Record<string, unknown>): void {
    addBreadcrumb({ category: 'recording', message, level: 'warning', data: { sessionId: this.sessionId, ...data } })
  }
}

/**
 * -1 means that it has not happened. It lies below both limits in the tick, so an unfinished first
 * probe does not look overdue.
 */
function ageOf(time: number | null): number {
  return time === null ? -1 : Math.round(performance.now() - time)
}

/** Node's own messages already begin with their code. */
function describe(error: unknown): string {
  const [code, message] = [errorCode(error), errorMessage(error)]
  return (code && !message.startsWith(`${code}:`) ? `${code}: ${message}` : message).slice(0, MAX_ERROR_LENGTH)
}

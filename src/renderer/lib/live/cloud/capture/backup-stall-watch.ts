/*
 * Decides what a stalled WAV backup means for the person who records. Stall reports come from the
 * main process or through `onStalled`, and wait as a pending label until `check` may judge them.
 * Judging turns the label into a stall, which lasts until the backup recovers or the watch stops.
 * While it lasts, `check` chooses again between the soft warning and the banner, since the cloud
 * connection can come and go. A timer then compares the counts taken at the start with those of
 * ten seconds later, for the reports.
 */
import type { WavRecoveryReport, WavStallReport } from '@bridge/namespaces/wav-backups'
import { RecentCounter } from '@renderer/lib/audio/health/recent-counter'
import { stallFollowUpVerdict } from '@renderer/lib/audio/health/stall-follow-up'
import { desktop } from '@renderer/lib/desktop'
import { captureRecordingAudioWarning, recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Unsubscribe } from '@shared/events'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import type { CaptureBanner } from '../../capture-banner'
import type { LiveStream } from '../live-stream'
import type { RecordedAudio } from './recorded-audio'
import type { WatchedCapture } from './watched-capture'

/**
 * Long enough for the frame counts to show whether sound still flows after the stall.
 */
const FOLLOW_UP_AFTER_MS = 10 * SECOND
/** As long as the main process waits before it reports a stall. */
const RESUME_GRACE_MS = 15 * SECOND

/**
 * The values at the start of a stall. `check` sets `bannerRaised` later on the same object, so the
 * follow-up timer sees the change.
 */
interface Stall {
  stallLabel: string
  wavBackupStalledSinceMs: Milliseconds
  framesAtStall: number
  chunksSentAtStall: number
  bannerRaised: boolean
}

interface Outputs {
  stream: Pick<LiveStream, 'isLive' | 'chunksSent'>
  audio: Pick<RecordedAudio, 'isUploading'>
}

/** A WAV backup that has stopped growing is a soft warning while the cloud gets the sound, and lost sound otherwise. */
export class BackupStallWatch {
  readonly #recentPcmFrames = new RecentCounter()
  readonly #stops: Unsubscribe[]
  /** A report that has not been judged yet, because it came in a pause. */
  #pendingLabel: string | null = null
  #stall: Stall | null = null
  /**
   * On the clock of `performance.now()`. Starting at 0, it lets a first report be judged at once.
   */
  #judgeFromMs = 0
  #followUp: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly capture: WatchedCapture,
    private readonly banner: CaptureBanner,
    private readonly outputs: Outputs,
  ) {
    // Reports arrive for every session, so those of another recording are dropped here.
    const isOurs = ({ sessionId }: { sessionId: string }) => sessionId === capture.sessionId
    this.#stops = [
      desktop.recording.onWavWriterStalled((report) => isOurs(report) && this.onStalled(labelOf(report))),
      desktop.recording.onWavWriterRecovered((report) => isOurs(report) && this.#onWavWriterRecovered(report)),
      capture.graph.on('frame', () => this.#recentPcmFrames.add(performance.now())),
      capture.graph.on('paused', (isPaused) => {
        // Resume needs a grace period only when a report is waiting. A stall that had already
        // begun is judged again without one.
        if (!isPaused && this.#pendingLabel) this.#judgeFromMs = performance.now() + RESUME_GRACE_MS
      }),
    ]
  }

  /**
   * A second report replaces the label and begins a new stall, with fresh counts.
   */
  onStalled(label: string): void {
    this.#pendingLabel = label
    this.check()
  }

  /** Call it every second: the connection may go while the backup is stalled. */
  check(): void {
    // Without sound there is nothing to write, and the disk may be fine.
    if (this.banner.isStalled) this.#judgeFromMs = performance.now() + RESUME_GRACE_MS
    // While the banner reads as stalled, the line above has just moved the deadline, so this
    // returns and the label stays pending.
    if (this.capture.graph.isPaused || performance.now() < this.#judgeFromMs) return
    if (this.#pendingLabel) this.#beginStall(this.#pendingLabel)
    if (!this.#stall) return
    // One of the two ways to the cloud is enough. With a closed socket but a running upload, the
    // warning stays soft.
    if (this.#isCloudReceivingAudio()) {
      this.banner.clear('backup')
      this.capture.publisher.update({ localBackupStalled: true })
    } else if (!this.#stall.bannerRaised) {
      // Without this flag the check of the next second would raise the banner for the same stall
      // again.
      this.#stall.bannerRaised = true
      this.banner.handleAudioCaptureStopped('backup', 'unknown')
    }
  }

  stop(): void {
    // The follow-up would otherwise report on a capture that has ended.
    clearTimeout(this.#followUp)
    this.#pendingLabel = null
    this.#stall = null
    for (const stop of this.#stops) stop()
  }

  #isCloudReceivingAudio(): boolean {
    return this.outputs.stream.isLive || this.outputs.audio.isUploading
  }

  #beginStall(stallLabel: string): void {
    const { sessionId } = this.capture
    const stall = {
      stallLabel,
      wavBackupStalledSinceMs: performance.now(),
      framesAtStall: this.#recentPcmFrames.lifetime,
      chunksSentAtStall: this.outputs.stream.chunksSent,
      bannerRaised: false,
    }
    const recentPcmFrames = this.#recentPcmFrames.total(performance.now())
    recordingBreadcrumb('wav_writer_stalled', { sessionId, stallLabel, recentPcmFrames }, 'warning')
    // Cleared, or the next check would begin the same stall anew and push the follow-up back by
    // another ten seconds.
    this.#pendingLabel = null
    this.#stall = stall
    clearTimeout(this.#followUp)
    this.#followUp = setTimeout(() => this.#reportFollowUp(stall), FOLLOW_UP_AFTER_MS)
  }

  #onWavWriterRecovered(report: WavRecoveryReport): void {
    const { publisher } = this.capture
    // Read before the update below resets it, so that the log tells what the person saw.
    const softWarningShown = publisher.state.localBackupStalled
    console.warn('[Recording] local backup writing again', { ...report, softWarningShown })
    recordingBreadcrumb('wav_writer_recovered', { ...report })
    clearTimeout(this.#followUp)
    // A report that still waits for the end of a pause is settled by the recovery too.
    this.#pendingLabel = null
    this.#stall = null
    this.banner.clear('backup')
    publisher.update({ localBackupStalled: false })
  }

  #reportFollowUp({
    stallLabel,
    bannerRaised,
    wavBackupStalledSinceMs,
    framesAtStall,
    chunksSentAtStall,
  }: Stall): void {
    const { sessionId, clock, publisher } = this.capture
    const { stream } = this.outputs
    const { message, ...verdict } = stallFollowUpVerdict({
      stallAtMs: wavBackupStalledSinceMs,
      nowMs: performance.now(),
      lastPcmFrameAtMs: clock.lastPcmFrameAtMs,
      framesAtStall,
      framesNow: this.#recentPcmFrames.lifetime,
    })
    // `bannerRaised` tells whether this stall raised the banner, `bannerShowing` whether any
    // banner shows now. With 40 chunks sent at the stall and 140 now, `chunksSentSinceStall` is
    // 100.
    const record = {
      sessionId,
      stallLabel,
      bannerRaised,
      ...verdict,
      chunksSentSinceStall: stream.chunksSent - chunksSentAtStall,
      socketState: stream.isLive ? 'OPEN' : 'CLOSED',
      status: publisher.state.status,
      bannerShowing: publisher.state.audioCaptureStopped,
      softWarningShowing: publisher.state.localBackupStalled,
    }
    console.warn(`[Recording] ${message}`, JSON.stringify(record))
    recordingBreadcrumb('wav_writer_stalled.follow_up', { message, ...record }, verdict.flowing ? 'warning' : 'error')
    if (bannerRaised && verdict.flowing) {
      captureRecordingAudioWarning('Recording capture still flowing after stall banner', record)
    }
  }
}

/**
 * Errors outrank waiting appends: one error with three pending gives `append-error`, none with
 * three pending `append-hangs`, and none of either `no-chunks`.
 */
function labelOf({ appendErrorCount, pendingAppends }: WavStallReport): string {
  if (appendErrorCount > 0) return 'append-error'
  return pendingAppends > 0 ? 'append-hangs' : 'no-chunks'
}

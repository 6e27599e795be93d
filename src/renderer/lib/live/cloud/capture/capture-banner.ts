import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { captureRecordingAudioError } from '@renderer/lib/reports/recording'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import type { CaptureStoppedReason } from '../../capture-state'
import { cloudRecordingWords } from '../words'
import type { WatchedCapture } from './watched-capture'

const PCM_STALL_AUTO_STOP_AFTER_MS = 30 * SECOND
/** A context without a device never answers `resume`. */
const RESUME_LIMIT_MS = 3 * SECOND

/** Who raised the banner. Each takes back only its own. */
type Cause = 'recorder' | 'context' | 'freeze' | 'backup'

/** The warning that the capture has stopped while the status still reads `recording`. */
export class CaptureBanner {
  #raised: { cause: Cause; audioCaptureStoppedAtMs: Milliseconds } | null = null

  constructor(private readonly capture: WatchedCapture) {}

  get isShowing(): boolean {
    return this.#raised !== null
  }

  /** Both the banner and the last frame are so old that waiting would only look like recording. */
  get isAutoStopDue(): boolean {
    const bannerAgeMs = this.#raised ? performance.now() - this.#raised.audioCaptureStoppedAtMs : 0
    return Math.min(bannerAgeMs, this.capture.clock.stallMs) >= PCM_STALL_AUTO_STOP_AFTER_MS
  }

  handleAudioCaptureStopped(cause: Cause, reason: CaptureStoppedReason): void {
    if (this.#raised) return
    const { sessionId, clock, publisher } = this.capture
    const { t } = getT(cloudRecordingWords)
    this.#raised = { cause, audioCaptureStoppedAtMs: performance.now() }
    captureRecordingAudioError('Recording audio capture stopped', { sessionId, reason, elapsedMs: clock.elapsedMs })
    desktop.notifications
      .show(t('liveCaptureStoppedTitle'), t('liveCaptureStoppedBody'))
      .catch(logFailure('[Recording] could not show the notification:'))
    publisher.update({ audioCaptureStopped: true, audioCaptureStoppedReason: reason })
  }

  /** Returns whether the banner went. */
  clear(cause: Cause): boolean {
    if (this.#raised?.cause !== cause) return false
    this.#raised = null
    this.capture.publisher.update({ audioCaptureStopped: false, audioCaptureStoppedReason: undefined })
    return true
  }

  async tryResumeAudioCapture(): Promise<boolean> {
    const { context } = this.capture.graph
    if (context.state !== 'running') await settlesWithin(context.resume(), RESUME_LIMIT_MS)
    if (context.state !== 'running') return false
    if (this.#raised) this.clear(this.#raised.cause)
    return true
  }
}

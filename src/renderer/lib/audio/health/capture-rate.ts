/*
 * Reports a capture whose sound arrives slower than real time, as a breadcrumb and as an event.
 * Both take the same rounded ratio, and the event adds the state of the window and of the PCM
 * context at the moment of the report.
 */
import { postEvent } from '@renderer/lib/reports/events'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { describeContext } from './capture-parts'

export interface CaptureRateReport {
  /** Sound received over time passed. */
  ratio: number
  windowMs: Milliseconds
  audioMs: Milliseconds
  visibility: DocumentVisibilityState
}

interface SlowCapture {
  sessionId: string | null
  mode: 'cloud' | 'local' | 'local_preview'
  pcmContext: BaseAudioContext | null
  /** These two only for the cloud. */
  elapsedSec?: Seconds
  keepsClock?: boolean
}

export function reportCaptureRateLow(report: CaptureRateReport, capture: SlowCapture): void {
  const { visibility } = report
  // Two decimals: 0.6667 becomes 0.67.
  const ratio = Math.round(report.ratio * 100) / 100
  recordingBreadcrumb('capture_rate_low', { ratio, visibility }, 'warning')
  // Not awaited, so the recording does not wait for the report.
  void postEvent('capture_rate_low', {
    session_id: capture.sessionId ?? '',
    mode: capture.mode,
    ratio,
    window_sec: toTenthsOfSeconds(report.windowMs),
    audio_sec: toTenthsOfSeconds(report.audioMs),
    visibility,
    focused: document.hasFocus(),
    pcm_context: describeContext(capture.pcmContext),
    elapsed_sec: capture.elapsedSec,
    keep_clock: capture.keepsClock,
  })
}

/**
 * Rounds to one decimal: 60,040 ms is 60.04 s and becomes 60.
 */
function toTenthsOfSeconds(time: Milliseconds): Seconds {
  return Math.round((time / SECOND) * 10) / 10
}

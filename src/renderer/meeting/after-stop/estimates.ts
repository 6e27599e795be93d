/** How many minutes the steps after Stop still take. */
import type { TranscriptCheck } from '@shared/recordings/transcript'
import { speakersEstimateMs } from '@shared/speakers/progress'
import { MINUTE, type Milliseconds, type Seconds } from '@shared/time/durations'

/** A summary takes about a minute for this much sound. */
const SECONDS_PER_SUMMARY_MINUTE = 15 * 60

/** When the main process began to find the speakers, and its own estimate. */
export interface SpeakersRun {
  startedAt: number
  estimateMs: Milliseconds
}

export interface EstimateInput {
  durationSec: Seconds
  stoppedAt?: number
  now: number
  speakersPending: boolean
  transcriptCheck: TranscriptCheck | null
  speakersRun: SpeakersRun | null
}

/** Null once the check has passed its estimate. */
export function checkMinutesLeft({ startedAt, estimateMs }: TranscriptCheck, now: number): number | null {
  return minutesLeft(estimateMs, startedAt, now)
}

/** Null once the run has passed its estimate. */
export function speakersMinutesLeft({ speakersRun, durationSec, stoppedAt, now }: EstimateInput): number | null {
  if (speakersRun) return minutesLeft(speakersRun.estimateMs, speakersRun.startedAt, now)
  return minutesLeft(speakersEstimateMs(durationSec), stoppedAt, now)
}

/** At least one. */
export function summaryMinutesLeft(input: EstimateInput): number {
  const { durationSec, transcriptCheck, stoppedAt, now } = input
  const speakers = Math.ceil(speakersEstimateMs(durationSec) / MINUTE)
  const summary = Math.max(1, Math.round(durationSec / SECONDS_PER_SUMMARY_MINUTE))
  if (transcriptCheck) return (checkMinutesLeft(transcriptCheck, now) ?? 1) + speakers + summary
  if (input.speakersPending) return (speakersMinutesLeft(input) ?? 1) + summary
  return minutesLeft((speakers + summary) * MINUTE, stoppedAt, now) ?? 1
}

function minutesLeft(total: Milliseconds, startedAt: number | null | undefined, now: number): number | null {
  const left = total - Math.max(0, now - (startedAt ?? now))
  return left > 0 ? Math.ceil(left / MINUTE) : null
}

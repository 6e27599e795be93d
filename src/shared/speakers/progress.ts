/** The engine reports nothing while it works on a window, so the progress of finding speakers is an estimate. */
import type { StagingId } from '../ids'
import { MINUTE, type Milliseconds, type Seconds } from '../time/durations'

/** Counts windows of the recording. A short recording is one window. */
export interface DiarizeProgress {
  done: number
  total: number
  running: number
}

/** Until this computer has been measured. */
export const SPEAKERS_MS_PER_AUDIO_MIN_DEFAULT: Milliseconds = 6000

const RECOGNITION_SHARE = 0.7
const PERCENT_AT_EXPECTED_TIME = 90
const PERCENT_BEFORE_DONE = 99

/** The id under which the list of local work shows that a saved recording's speakers are being found. */
export function speakersWorkId(stagingId: StagingId): string {
  return `speakers:${stagingId}`
}

/** How long that takes, for the list. Never less than a minute. */
export function speakersEstimateMs(audioSec: Seconds, msPerAudioMinute: Milliseconds = 0): Milliseconds {
  const isKnown = (value: number) => Number.isFinite(value) && value > 0
  const speed = isKnown(msPerAudioMinute) ? msPerAudioMinute : SPEAKERS_MS_PER_AUDIO_MIN_DEFAULT
  return Math.max(MINUTE, isKnown(audioSec) ? Math.round((audioSec / 60) * speed) : 0)
}

/** Rises evenly until the expected time, then ever more slowly. Never reaches 100. */
export function estimatedDiarizePercent(
  elapsedMs: Milliseconds,
  audioSec: Seconds,
  msPerAudioMinute: Milliseconds = SPEAKERS_MS_PER_AUDIO_MIN_DEFAULT,
): number {
  const expectedMs = (audioSec / 60) * msPerAudioMinute
  if (!(expectedMs > 0 && elapsedMs > 0)) return 0
  const share = elapsedMs / expectedMs
  if (share <= 1) return share * PERCENT_AT_EXPECTED_TIME
  return PERCENT_BEFORE_DONE - (PERCENT_BEFORE_DONE - PERCENT_AT_EXPECTED_TIME) / share
}

/** Keeps the estimate between the windows that are done and those that have been started. */
export function diarizePercentWithWindows(estimate: number, windows: DiarizeProgress | null | undefined): number {
  if (!windows || windows.total <= 0) return estimate
  const { done, running, total } = windows
  return Math.min(Math.max(estimate, (done / total) * 100), ((done + running) / total) * 100)
}

/** The one whole percentage that is shown while words and speakers are found side by side. */
export function combinedTranscribePercent(recognitionPercent: number, diarizePercent: number): number {
  const percent = RECOGNITION_SHARE * recognitionPercent + (1 - RECOGNITION_SHARE) * diarizePercent
  return Math.min(100, Math.max(0, Math.round(percent)))
}

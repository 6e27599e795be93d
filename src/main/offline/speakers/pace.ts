/** How long this computer takes to find speakers. */
import { getWholeNumberSetting, setSetting } from '@main/database/settings'
import { SPEAKERS_MS_PER_AUDIO_MIN_DEFAULT } from '@shared/speakers/progress'
import type { Milliseconds, Seconds } from '@shared/time/durations'

const SETTING_KEY = 'speakers_ms_per_audio_min'
/** Shorter recordings mostly measure the start of the worker. */
const MIN_MEASURED_SEC = 60

export function diarizeMsPerAudioMinute(): Milliseconds {
  return getWholeNumberSetting(SETTING_KEY) || SPEAKERS_MS_PER_AUDIO_MIN_DEFAULT
}

/** The newest measurement counts as much as all earlier ones together. */
export function recordDiarizePace(audioSec: Seconds, elapsedMs: Milliseconds): void {
  if (audioSec < MIN_MEASURED_SEC) return
  const measured = elapsedMs / (audioSec / 60)
  const earlier = getWholeNumberSetting(SETTING_KEY) || measured
  setSetting(SETTING_KEY, `${Math.round((measured + earlier) / 2)}`)
}

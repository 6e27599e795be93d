/** How fast this computer transcribes, learned from the files that it has finished. */
import { isRecord, parseJson } from '../json'

export const LOCAL_PACE_SETTING_KEY = 'local_transcribe_pace'

/** In less audio than this, loading the model outweighs the work. */
const MIN_TRUSTED_AUDIO_SEC = 120

interface LocalPace {
  audioSec: number
  workSec: number
  samples: number
  updatedAt: number
}

export function parseLocalPace(text: string | null | undefined): LocalPace | null {
  const stored = parseJson(text)
  if (!isRecord(stored)) return null
  const { audioSec, workSec, samples, updatedAt } = stored
  if (!isPositive(audioSec) || !isPositive(workSec)) return null
  return {
    audioSec,
    workSec,
    samples: isPositive(samples) ? Math.max(1, Math.floor(samples)) : 1,
    updatedAt: typeof updatedAt === 'number' ? updatedAt : 0,
  }
}

/** Returns `pace` itself when the sample cannot be used. */
export function addLocalPaceSample(pace: LocalPace | null, audioSec: number, workMs: number): LocalPace | null {
  if (!isPositive(audioSec) || !isPositive(workMs)) return pace
  return {
    audioSec: (pace?.audioSec ?? 0) + audioSec,
    workSec: (pace?.workSec ?? 0) + workMs / 1000,
    samples: (pace?.samples ?? 0) + 1,
    updatedAt: Date.now(),
  }
}

/** Seconds of audio per second of work; null until enough audio was measured. */
export function trustedSpeed(pace: LocalPace | null): number | null {
  return pace && pace.audioSec >= MIN_TRUSTED_AUDIO_SEC ? pace.audioSec / pace.workSec : null
}

/** Whole minutes, at least 1; null until enough audio was measured. */
export function minutesPerAudioHour(pace: LocalPace | null): number | null {
  const speed = trustedSpeed(pace)
  return speed === null ? null : Math.max(1, Math.round(60 / speed))
}

function isPositive(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0
}

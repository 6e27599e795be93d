import { SAMPLING_RATE } from '@node/speech/window-wav'
import type { Seconds } from '@shared/time/durations'
import { roundToMillisecond, type TimeSpan } from '@shared/time/spans'

/** A word that is stamped in a pause ends about where the speech begins. */
const LOOK_AHEAD: Seconds = 0.15
/** Of the word's loudest sample. */
const ONSET_SHARE = 0.05

/** Whisper lets the words after a pause begin anywhere in it, up to a second early. Moves each to where its sound begins. */
export function startAtOnsets<Word extends TimeSpan>(words: Word[], samples: Int16Array): Word[] {
  let previousStart = 0
  return words.map((word) => {
    const sound = samples.subarray(word.start * SAMPLING_RATE, (word.end + LOOK_AHEAD) * SAMPLING_RATE)
    const peak = sound.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0)
    const onset = sound.findIndex((sample) => Math.abs(sample) > peak * ONSET_SHARE)
    const start = Math.max(previousStart, roundToMillisecond(word.start + Math.max(0, onset) / SAMPLING_RATE))
    previousStart = start
    return { ...word, start, end: Math.max(start, word.end) }
  })
}

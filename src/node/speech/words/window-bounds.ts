/** Whisper sometimes stamps a word outside the audio that it was given. Such times must not reach the agreement. */
import type { Seconds } from '@shared/time/durations'
import type { WhisperWord } from '../transcriber'

const WORD_WINDOW_BOUNDS_SLACK_SEC: Seconds = 0.5
export const MAX_WINDOW_BOUNDS_SAMPLES = 5

export interface WindowBoundsSample extends WhisperWord {
  windowSeconds: Seconds
  reason: 'non_finite' | 'inverted_normalised' | 'starts_before_window' | 'starts_after_window' | 'end_clamped'
}

interface BoundedWords {
  words: WhisperWord[]
  rejected: number
  /** Words that were kept with repaired times. */
  clamped: number
  samples: WindowBoundsSample[]
}

export function enforceWordWindowBounds(words: WhisperWord[], windowSec?: Seconds): BoundedWords {
  const windowSeconds = windowSec !== undefined && Number.isFinite(windowSec) ? windowSec : Infinity
  const result: BoundedWords = { words: [], rejected: 0, clamped: 0, samples: [] }
  const record = (word: WhisperWord, reason: WindowBoundsSample['reason']) => {
    if (result.samples.length < MAX_WINDOW_BOUNDS_SAMPLES) result.samples.push({ ...word, windowSeconds, reason })
    return null
  }

  const repair = (stamped: WhisperWord): WhisperWord | null => {
    const upperBound = windowSeconds + WORD_WINDOW_BOUNDS_SLACK_SEC
    let word = stamped
    if (!Number.isFinite(word.start) || !Number.isFinite(word.end)) return record(word, 'non_finite')
    if (word.end < word.start) {
      record(word, 'inverted_normalised')
      word = { ...word, start: word.end, end: word.start }
    }
    if (word.start < -WORD_WINDOW_BOUNDS_SLACK_SEC) return record(word, 'starts_before_window')
    if (word.start > upperBound) return record(word, 'starts_after_window')
    if (word.end <= upperBound) return word
    record(word, 'end_clamped')
    // A word that starts within the slack would otherwise end before it starts.
    return { ...word, start: Math.min(word.start, windowSeconds), end: windowSeconds }
  }

  for (const word of words) {
    const kept = repair(word)
    if (kept) result.words.push(kept)
    else result.rejected++
    if (kept && kept !== word) result.clamped++
  }
  return result
}

export function formatWindowBoundsSamples(samples: WindowBoundsSample[]): string {
  if (samples.length === 0) return '(no samples captured)'
  const format = ({ text, start, end, windowSeconds, reason }: WindowBoundsSample) => {
    const window = Number.isFinite(windowSeconds) ? windowSeconds.toFixed(2) : 'inf'
    return `${text.length} letters[${start.toFixed(2)}-${end.toFixed(2)}]/win${window}:${reason}`
  }
  return samples.map(format).join(' ')
}

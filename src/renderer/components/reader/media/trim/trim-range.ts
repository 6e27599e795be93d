import type { MessageKey } from '@renderer/lib/i18n'
import { MINUTE, SECOND, type Seconds } from '@shared/time/durations'
import { gapsIn, type TimeSpan } from '@shared/time/spans'
import { type ClipRange, clipRangeProblem } from '../clip-range'
import type { mediaWords } from '../words'
import type { trimWords } from './words'

/** A shorter silence at the end may well belong to the meeting. */
const LONG_TAIL_SILENCE_SEC: Seconds = 120
/** What stays after the last word. */
const TAIL_PAD_SEC: Seconds = 5
const MIN_SILENCE_SEC: Seconds = 3

interface TrimPrefill extends ClipRange {
  /** How much silence at the end is left out. */
  silenceSec: Seconds | null
}

/** What the dialog offers. `current` is what an earlier trim in the cloud has left. */
export function trimPrefill(
  duration: number,
  lastSpeechSec: Seconds | null,
  current: ClipRange | null = null,
): TrimPrefill {
  const whole = Number.isFinite(duration) ? Math.max(0, duration) : 0
  if (current) return { startSec: current.startSec, endSec: current.endSec, silenceSec: null }
  const hasSpeech = lastSpeechSec !== null && Number.isFinite(lastSpeechSec) && lastSpeechSec > 0
  const silenceSec = hasSpeech ? whole - lastSpeechSec : 0
  if (!hasSpeech || silenceSec < LONG_TAIL_SILENCE_SEC) return { startSec: 0, endSec: whole, silenceSec: null }
  return { startSec: 0, endSec: Math.min(whole, Math.ceil(lastSpeechSec + TAIL_PAD_SEC)), silenceSec }
}

/** Null for a range that the recording can be trimmed to. */
export function trimRangeProblem(
  startSec: Seconds | null,
  endSec: Seconds | null,
  duration: Seconds,
): MessageKey<typeof mediaWords> | MessageKey<typeof trimWords> | null {
  const problem = clipRangeProblem(startSec, endSec)
  if (problem || startSec === null || endSec === null) return problem
  // A shown time is rounded to a tenth of a second.
  if (endSec > duration + 0.1) return 'v2TrimBeyondEnd'
  return startSec === 0 && endSec >= duration - 0.1 ? 'v2TrimWhole' : null
}

export function silenceMinutes(silenceSec: Seconds): number {
  return Math.max(1, Math.round((silenceSec * SECOND) / MINUTE))
}

/** Where nobody speaks for a while. `scale` makes seconds of the words' times. */
export function silencesFromWords(
  words: readonly { start: number; end?: number }[],
  scale: number,
  duration: Seconds,
  minimum: Seconds = MIN_SILENCE_SEC,
): TimeSpan[] {
  const spoken = words.flatMap((word) => {
    const start = word.start * scale
    const end = Number.isFinite(word.end) ? Math.max(start, (word.end ?? 0) * scale) : start
    return Number.isFinite(start) && start >= 0 ? { start, end } : []
  })
  if (spoken.length === 0) return []
  const lastEnd = spoken.reduce((last, { end }) => Math.max(last, end), 0)
  return gapsIn({ start: 0, end: Math.max(duration, lastEnd) }, spoken).filter(
    ({ start, end }) => end - start >= minimum,
  )
}

import type { Seconds } from '@shared/time/durations'
import { lengthOf, type TimeSpan } from '@shared/time/spans'
import type { HypothesisBuffer } from './hypothesis-buffer'

/** A shorter window is left alone: whisper hears better with what came before. */
const SEGMENT_TRIM_WINDOW_SEC: Seconds = 10
/** Whisper reads 30 s at a time, so a longer window costs twice as much. */
const WORD_TRIM_WINDOW_SEC: Seconds = 22
/**
 * The committed words that stay in the window. The next decode finds the seam by their text, and what it makes of a
 * word that the trim has cut lies safely before them.
 */
const SEAM_CONTEXT_WORDS = 4

/** One decode, on the session's timeline. */
export interface DecodedWindow extends TimeSpan {
  words: TimeSpan[]
  segmentEnds: Seconds[]
}

/** Where the window can start from now on without losing audio whose words are not committed. Null to leave it. */
export function chooseTrimPoint(
  window: DecodedWindow,
  { lastCommittedTime, committedInBuffer, buffer }: HypothesisBuffer,
): Seconds | null {
  if (lengthOf(window) <= SEGMENT_TRIM_WINDOW_SEC) return null
  // As this decode stamped it, like the segment ends.
  const firstTentative = window.words[window.words.length - buffer.length]
  const limit = Math.min(lastCommittedTime, firstTentative?.start ?? Infinity)
  const contextStart = Math.min(limit, committedInBuffer.at(-SEAM_CONTEXT_WORDS)?.start ?? window.start)
  const latestOf = (times: Seconds[], until: Seconds) =>
    times.findLast((time) => time > window.start && time <= until) ?? null
  const segmentEnd = latestOf(window.segmentEnds, contextStart)
  if (segmentEnd !== null || lengthOf(window) <= WORD_TRIM_WINDOW_SEC) return segmentEnd
  // Speech without a break can come as one endless segment.
  const wordEnds = committedInBuffer.map(({ end }) => end)
  return latestOf(wordEnds, contextStart) ?? latestOf(wordEnds, limit)
}

import type { Seconds } from '@shared/time/durations'
import { lengthOf, type TimeSpan } from '@shared/time/spans'
import type { HypothesisBuffer } from './hypothesis-buffer'

/** A shorter window is left alone: whisper hears better with what came before. */
const SEGMENT_TRIM_WINDOW_SEC: Seconds = 10
/** Whisper reads 30 s at a time, so a longer window costs twice as much. */
const WORD_TRIM_WINDOW_SEC: Seconds = 22

/** Where the window can start from now on without losing audio whose words are not committed. Null to leave it. */
export function chooseTrimPoint(
  window: TimeSpan,
  segmentEnds: Seconds[],
  { lastCommittedTime, committedInBuffer, buffer }: HypothesisBuffer,
): Seconds | null {
  if (lengthOf(window) <= SEGMENT_TRIM_WINDOW_SEC) return null
  const limit = Math.min(lastCommittedTime, buffer[0]?.start ?? Infinity)
  const latestOf = (times: Seconds[]) => times.findLast((time) => time > window.start && time <= limit) ?? null
  const segmentEnd = latestOf(segmentEnds)
  if (segmentEnd !== null || lengthOf(window) <= WORD_TRIM_WINDOW_SEC) return segmentEnd
  // Speech without a break can come as one endless segment.
  return latestOf(committedInBuffer.map(({ end }) => end))
}

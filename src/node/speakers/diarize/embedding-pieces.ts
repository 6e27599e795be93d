import { byStart, clipSpans, lengthOf, middleOf, type TimeSpan, totalLength } from '@shared/time/spans'
import type { ClusteredSegment } from './protocol'

export const CENTROID_PIECE_MAX_SEC = 15
export const CENTROID_MAX_PIECES = 20
export const CENTROID_MAX_SEC = 45

const MIN_FIRST_PIECE_SEC = 0.3
const MIN_FURTHER_PIECE_SEC = 1

/** The longest stretches in which one cluster speaks alone. Its voice is measured on these. */
export function embeddingPieces(segments: readonly ClusteredSegment[], speaker: number): TimeSpan[] {
  const others = segments.filter((segment) => segment.speaker !== speaker).sort(byStart)
  const parts = segments
    .filter((segment) => segment.speaker === speaker)
    .map((segment) => longestPartAlone(segment, others))
    .filter((part) => lengthOf(part) > MIN_FIRST_PIECE_SEC)
    .sort((a, b) => lengthOf(b) - lengthOf(a) || byStart(a, b))

  const pieces: TimeSpan[] = []
  for (const part of parts.slice(0, CENTROID_MAX_PIECES)) {
    if (totalLength(pieces) >= CENTROID_MAX_SEC) break
    if (pieces.length > 0 && lengthOf(part) < MIN_FURTHER_PIECE_SEC) break
    pieces.push(cutToMiddle(part))
  }
  return pieces
}

/** `others` are sorted by start. */
function longestPartAlone(segment: TimeSpan, others: TimeSpan[]): TimeSpan {
  let longest = { start: segment.start, end: segment.start }
  let start = segment.start
  for (const other of [...clipSpans(others, segment), { start: segment.end, end: segment.end }]) {
    if (other.start - start > lengthOf(longest)) longest = { start, end: other.start }
    start = Math.max(start, other.end)
  }
  return longest
}

function cutToMiddle(part: TimeSpan): TimeSpan {
  if (lengthOf(part) <= CENTROID_PIECE_MAX_SEC) return part
  const start = middleOf(part) - CENTROID_PIECE_MAX_SEC / 2
  return { start, end: start + CENTROID_PIECE_MAX_SEC }
}

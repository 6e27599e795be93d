/** Several ranges of a file, joined into one file for a single decode. */

import type { WhisperSegment } from '@node/speech/transcriber'
import type { Seconds } from '@shared/time/durations'
import { clampTo, lengthOf, roundToMillisecond, type TimeSpan } from '@shared/time/spans'

interface ConcatPiece {
  origStart: Seconds
  origEnd: Seconds
  concatStart: Seconds
  concatEnd: Seconds
}

export function layoutConcat(ranges: TimeSpan[], gapSec: Seconds): ConcatPiece[] {
  let next = 0
  // `next` runs along the joined file. With a gap of 1 s, the ranges 100-110 and 200-205 land at
  // 0-10 and 11-16.
  return ranges.map((range) => {
    const piece = { origStart: range.start, origEnd: range.end, concatStart: next, concatEnd: next + lengthOf(range) }
    next = piece.concatEnd + gapSec
    return piece
  })
}

/** Moves segments of the joined file back to the time of the original. */
export function mapConcatSegments(segments: WhisperSegment[], pieces: ConcatPiece[]): WhisperSegment[] {
  // `nearestPiece` reduces without a first value, which throws on an empty list.
  if (pieces.length === 0) return []
  return segments.map((segment) => {
    // The middle decides, because a segment can begin in the gap before its piece. The words move
    // with the piece of their segment, so one segment is never split between two ranges.
    const { origStart, origEnd, concatStart } = nearestPiece(pieces, (segment.start + segment.end) / 2)
    const move = (time: Seconds) =>
      roundToMillisecond(clampTo({ start: origStart, end: origEnd }, origStart + time - concatStart))
    const moved = <Span extends TimeSpan>(span: Span) => ({ ...span, start: move(span.start), end: move(span.end) })
    return { ...moved(segment), words: segment.words.map(moved) }
  })
}

function nearestPiece(pieces: ConcatPiece[], time: Seconds): ConcatPiece {
  const distance = (piece: ConcatPiece) => Math.max(0, piece.concatStart - time, time - piece.concatEnd)
  // On a tie, as in the exact middle of a gap, the earlier piece stays.
  return pieces.reduce((nearest, piece) => (distance(piece) < distance(nearest) ? piece : nearest))
}

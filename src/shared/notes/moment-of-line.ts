/** Finds when a recording speaks of what a line says. */
import type { CloudTranscriptSegment } from '../cloud/transcripts'
import { segmentWords } from '../text/unspaced'
import { MINUTE, SECOND, type Seconds } from '../time/durations'

interface IndexedSegment {
  atSec: Seconds
  words: Set<string>
}

/** Of a line's words, so many must be said together. */
const LEAST_SHARE = 0.25
const NEAR_ANCHOR: Seconds = (5 * MINUTE) / SECOND
const SHORTEST_WORD = 4
const MEANS_SOMETHING_WHEN_SHORT = /[\p{N}\p{scx=Han}\p{scx=Kana}\p{scx=Hang}\p{scx=Thai}]/u

export function indexSegments(segments: Pick<CloudTranscriptSegment, 'start' | 'text'>[]): IndexedSegment[] {
  return segments
    .filter(({ start, text }) => Number.isFinite(start) && text.trim())
    .map(({ start, text }) => ({ atSec: Math.max(0, start / SECOND), words: contentWords(text) }))
}

/** Null when nothing like it was said. Of equal places, the one nearer to `anchor` counts, then the earlier one. */
export function momentFor(
  text: string,
  index: readonly IndexedSegment[],
  leastShared: number,
  anchor: Seconds | null = null,
): Seconds | null {
  const words = [...contentWords(text)]
  const least = Math.max(1, leastShared, words.length * LEAST_SHARE)
  let best: { atSec: Seconds; score: number; distance: Seconds } | null = null
  for (const segment of index) {
    const shared = words.filter((word) => segment.words.has(word)).length
    if (shared < least) continue
    const distance = anchor === null ? 0 : Math.abs(segment.atSec - anchor)
    const score = shared + (anchor !== null && distance <= NEAR_ANCHOR ? 0.5 : 0)
    if (!best || score > best.score || (score === best.score && distance < best.distance)) {
      best = { atSec: segment.atSec, score, distance }
    }
  }
  return best?.atSec ?? null
}

function contentWords(text: string): Set<string> {
  const words = Array.from(segmentWords(text.toLowerCase()))
    .filter(({ isWordLike }) => isWordLike)
    .map(({ segment }) => segment)
  return new Set(words.filter((word) => word.length >= SHORTEST_WORD || MEANS_SOMETHING_WHEN_SHORT.test(word)))
}

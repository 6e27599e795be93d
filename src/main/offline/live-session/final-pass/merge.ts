/** Puts what the final pass heard together with the live lines. */
import type { Seconds } from '@shared/time/durations'
import { sortedByStart, type TimeSpan } from '@shared/time/spans'
import { joinWindow } from './joins'
import {
  indexLines,
  isPlaceholder,
  liesMostlyIn,
  normaliseSegments,
  type PassSegment,
  widen,
  withoutSpeaker,
} from './lines'

/** Live word times are rough: a word this close to a final line is taken to be in it. */
const KEEP_UNCOVERED_PAD_SEC = 0.5

export interface DecodedWindow {
  window: TimeSpan
  /** Null when the decode failed. */
  lines: PassSegment[] | null
}

/** The pass replaces the live text, except where it heard nothing at all. */
export function mergeFullPass(live: PassSegment[], pass: PassSegment[], durationSec: Seconds): PassSegment[] {
  const final = normaliseSegments(pass, durationSec)
  const finalLinesAt = indexLines(final)
  const uncovered = normaliseSegments(live, durationSec).filter(
    (line) => finalLinesAt(widen(line, KEEP_UNCOVERED_PAD_SEC)).length === 0 && !isPlaceholder(line),
  )
  return normaliseSegments([...final, ...uncovered.map(withoutSpeaker)], durationSec)
}

/** Lines outside every window stay the live ones, but for a word that was cut in half where a window begins or ends. */
export function mergeGapFill(live: PassSegment[], results: DecodedWindow[], durationSec: Seconds): PassSegment[] {
  const liveLines = normaliseSegments(live, durationSec)
  const liveLinesAt = indexLines(liveLines)
  const kept = new Set(liveLines)
  const added: PassSegment[] = []
  for (const { window, lines } of results) {
    if (!lines) continue
    const { heard, mended } = joinWindow(lines, window, liveLinesAt)
    const heardLinesAt = indexLines(sortedByStart(heard))
    for (const line of liveLinesAt(window)) {
      // The engine sometimes skips speech in the middle of a window, and then only the live text has it.
      const isReplaced = isPlaceholder(line) || heardLinesAt(widen(line, KEEP_UNCOVERED_PAD_SEC)).length > 0
      if (isReplaced && liesMostlyIn(line, window)) kept.delete(line)
    }
    // In place, because the next window may join the same line at its other end.
    for (const [line, text] of mended) line.text = text
    added.push(...heard)
  }
  return normaliseSegments([...added, ...kept], durationSec)
}

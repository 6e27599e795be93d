/** The lines that the final pass compares and merges. Times count from the start of the recording. */
import { isKnownHallucinationText } from '@main/offline/transcribe/guards/known-hallucinations'
import { units } from '@node/speech/text-units'
import { firstIndex } from '@shared/binary-search'
import { isUntranscribedMarker } from '@shared/recordings/untranscribed-marker'
import type { Seconds } from '@shared/time/durations'
import { clampTo, lengthOf, overlapOf, roundToMillisecond, sortedByStart, type TimeSpan } from '@shared/time/spans'

export interface PassSegment extends TimeSpan {
  text: string
  speaker?: string
  turnOrder?: number
}

export function normWords(text: string): string[] {
  return units(text).map(({ key }) => key)
}

export function wordsOf(lines: PassSegment[]): string[] {
  return lines.flatMap(({ text }) => normWords(text))
}

/** A line that says nothing about what was spoken: an invented phrase, or the marker of a failed decode. */
export function isPlaceholder({ text }: PassSegment): boolean {
  return isUntranscribedMarker(text) || isKnownHallucinationText(text)
}

/** In time order, inside the recording, rounded and trimmed. A duration of 0 sets no upper bound. */
export function normaliseSegments(segments: PassSegment[], durationSec: Seconds): PassSegment[] {
  const recording = { start: 0, end: durationSec > 0 ? durationSec : Infinity }
  const tidy = (time: Seconds) => roundToMillisecond(clampTo(recording, time))
  return sortedByStart(segments)
    .map((line) => ({ ...line, start: tidy(line.start), end: tidy(line.end), text: line.text.trim() }))
    .filter(isUsable)
}

export function liesMostlyIn(line: TimeSpan, span: TimeSpan): boolean {
  if (lengthOf(line) === 0) return span.start <= line.start && line.start <= span.end
  return overlapOf(line, span) > lengthOf(line) / 2
}

export function widen({ start, end }: TimeSpan, pad: Seconds): TimeSpan {
  return { start: Math.max(0, start - pad), end: end + pad }
}

export function withoutSpeaker({ speaker: _, ...line }: PassSegment): PassSegment {
  return line
}

/** Returns a search for the lines that overlap or touch a span. A long meeting has too many lines to try every pair. */
export function indexLines(sorted: PassSegment[]): (span: TimeSpan) => PassSegment[] {
  let latest = 0
  const latestEnds = sorted.map(({ end }) => {
    latest = Math.max(latest, end)
    return latest
  })
  return ({ start, end }) => {
    const from = firstIndex(latestEnds, (latestEnd) => latestEnd >= start)
    const to = firstIndex(sorted, (line) => line.start > end)
    return sorted.slice(from, to).filter((line) => line.end >= start)
  }
}

function isUsable(line: PassSegment): boolean {
  return line.text.trim() !== '' && line.end >= line.start
}

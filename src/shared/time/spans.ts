/*
 * Does arithmetic on stretches of time: measuring, clipping, ordering and filling them. The
 * functions share no state and leave their inputs unchanged. Spans that merely touch have an
 * overlap of 0 and count as apart.
 */
import type { Seconds } from './durations'

export interface TimeSpan {
  start: Seconds
  end: Seconds
}

export function lengthOf({ start, end }: TimeSpan): Seconds {
  return end - start
}

export function totalLength(spans: readonly TimeSpan[]): Seconds {
  return spans.reduce((total, span) => total + lengthOf(span), 0)
}

export function middleOf({ start, end }: TimeSpan): Seconds {
  return (start + end) / 2
}

/** The parts of `spans` that lie inside `range`. */
export function clipSpans<Item extends TimeSpan>(spans: readonly Item[], range: TimeSpan): Item[] {
  // A span wholly outside ends up with its end before its start, and the filter drops it: 1 to 2
  // in a range of 5 to 9 becomes 5 to 2.
  return spans
    .map((span) => ({ ...span, start: Math.max(span.start, range.start), end: Math.min(span.end, range.end) }))
    .filter((span) => lengthOf(span) > 0)
}

export function byStart(a: TimeSpan, b: TimeSpan): number {
  return a.start - b.start
}

export function overlapOf(a: TimeSpan, b: TimeSpan): Seconds {
  return Math.max(0, Math.min(a.end, b.end) - Math.max(a.start, b.start))
}

export function clampTo({ start, end }: TimeSpan, time: Seconds): Seconds {
  return Math.min(end, Math.max(start, time))
}

export function sortedByStart<Span extends TimeSpan>(spans: Span[]): Span[] {
  return spans.toSorted(byStart)
}

export function roundToMillisecond(time: Seconds): Seconds {
  return Math.round(time * 1000) / 1000
}

/** The parts of `span` that none of `others` covers, in time order. */
export function gapsIn(span: TimeSpan, others: TimeSpan[]): TimeSpan[] {
  const gaps: TimeSpan[] = []
  let start = span.start
  for (const other of sortedByStart(others.filter((other) => overlapOf(span, other) > 0))) {
    if (other.start > start) gaps.push({ start, end: other.start })
    // An earlier span may reach further than this one, so the start never moves back: in 0 to 10,
    // the spans 1 to 6 and 2 to 3 leave 0 to 1 and 6 to 10.
    start = Math.max(start, other.end)
  }
  if (span.end > start) gaps.push({ start, end: span.end })
  return gaps
}

/** Lays texts end to end over a span, each for a time in proportion to its length. */
export function spreadTexts(texts: string[], span: TimeSpan): (TimeSpan & { text: string })[] {
  // An empty text still weighs 1, which keeps the total above 0 in the division below.
  const weightOf = (text: string) => Math.max(1, [...text].length)
  const total = texts.reduce((sum, text) => sum + weightOf(text), 0)
  let passed = 0
  // Computed from the running sum, so rounding errors do not add up and each text ends exactly
  // where the next begins. "ab" and "abcdef" over 0 to 4 get 0 to 1 and 1 to 4.
  const now = () => roundToMillisecond(span.start + (Math.max(0, lengthOf(span)) * passed) / total)
  return texts.map((text) => {
    const start = now()
    passed += weightOf(text)
    return { text, start, end: now() }
  })
}

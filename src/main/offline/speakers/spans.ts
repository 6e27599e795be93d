/*
 * Measures, clips and orders stretches of time in seconds, leaving the spans it is given
 * unchanged.
 */
import type { Seconds } from '@shared/time/durations'

export interface Span {
  start: Seconds
  end: Seconds
}

export function lengthOf({ start, end }: Span): Seconds {
  return end - start
}

export function totalLength(spans: readonly Span[]): Seconds {
  return spans.reduce((total, span) => total + lengthOf(span), 0)
}

export function middleOf({ start, end }: Span): Seconds {
  return (start + end) / 2
}

/** The parts of `spans` that lie inside `range`. */
export function clipSpans<Item extends Span>(spans: readonly Item[], range: Span): Item[] {
  // For the range 8 to 10, a span from 5 to 12 becomes 8 to 10. One from 1 to 4 becomes 8 to 4, a
  // negative length, and is dropped.
  return spans
    .map((span) => ({ ...span, start: Math.max(span.start, range.start), end: Math.min(span.end, range.end) }))
    .filter((span) => lengthOf(span) > 0)
}

export function byStart(a: Span, b: Span): number {
  return a.start - b.start
}

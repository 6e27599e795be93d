import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from './transcriber'

export function lengthOf({ start, end }: TimeSpan): Seconds {
  return end - start
}

export function overlapOf(a: TimeSpan, b: TimeSpan): Seconds {
  return Math.max(0, Math.min(a.end, b.end) - Math.max(a.start, b.start))
}

export function clampTo({ start, end }: TimeSpan, time: Seconds): Seconds {
  return Math.min(end, Math.max(start, time))
}

export function sortedByStart<Span extends TimeSpan>(spans: Span[]): Span[] {
  return spans.toSorted((a, b) => a.start - b.start)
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
    start = Math.max(start, other.end)
  }
  if (span.end > start) gaps.push({ start, end: span.end })
  return gaps
}

/** Lays texts end to end over a span, each for a time in proportion to its length. */
export function spreadTexts(texts: string[], span: TimeSpan): (TimeSpan & { text: string })[] {
  const weightOf = (text: string) => Math.max(1, [...text].length)
  const total = texts.reduce((sum, text) => sum + weightOf(text), 0)
  let passed = 0
  const now = () => roundToMillisecond(span.start + (Math.max(0, lengthOf(span)) * passed) / total)
  return texts.map((text) => {
    const start = now()
    passed += weightOf(text)
    return { text, start, end: now() }
  })
}

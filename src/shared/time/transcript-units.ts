/**
 * Transcripts and chapters come in seconds or in milliseconds, and nothing in them tells which. Whatever reads them
 * from outside decides it here, once, so that the rest of the code can rely on the types.
 */
import { type Milliseconds, SECOND, type Seconds } from './durations'

interface UnknownSpan {
  start: number
  end?: number | null
}

/** Longer than a line of a transcript lasts in seconds, shorter than a word lasts in milliseconds. */
const TYPICAL_LENGTH_LIMIT = 100

/** As many words tell their unit as well as all. */
const ENOUGH_WORDS = 100

/**
 * The length that `segmentMsPerUnit` decides by. Somebody may have spoken for a minute and stopped hours later, and then
 * only the words tell the unit. They do not tell how long the lines go on: a corrected line may have none.
 */
export function spokenLength(words: readonly UnknownSpan[], duration?: Seconds): Seconds | undefined {
  const seemSeconds = segmentMsPerUnit(words, duration) === SECOND
  const areMilliseconds = seemSeconds && detectTimestampUnit(words.slice(0, ENOUGH_WORDS)) === 'milliseconds'
  return areMilliseconds ? latestTime(words) / SECOND : duration
}

/** What one unit of these times is in milliseconds: 1 or 1000. The recording's length decides wherever it is known. */
export function segmentMsPerUnit(spans: readonly UnknownSpan[], duration?: Seconds): 1 | 1000 {
  const latest = latestTime(spans)
  if (latest <= 0) return 1
  const isMilliseconds = isLength(duration) ? latest > 2 * duration + 5 : detectTimestampUnit(spans) === 'milliseconds'
  return isMilliseconds ? 1 : 1000
}

/** What one unit of these times is in seconds. More lenient than for segments: a chapter may end after the recording. */
export function secondsScale(spans: readonly UnknownSpan[], duration?: Seconds): 1 | 0.001 {
  if (spans.length === 0) return 1
  const isMilliseconds = isLength(duration)
    ? latestTime(spans) > 5 * duration + 5
    : detectTimestampUnit(spans) === 'milliseconds'
  return isMilliseconds ? 0.001 : 1
}

/** By how long the spans typically last. Their latest time tells nothing: 1,470 may be either. */
export function detectTimestampUnit(spans: readonly UnknownSpan[]): 'seconds' | 'milliseconds' {
  const lengths = spans.map(({ start, end }, index) => (end ?? spans[index + 1]?.start ?? start) - start)
  const typical = lengths.toSorted((a, b) => a - b)[Math.floor(lengths.length / 2)] ?? 0
  return typical > TYPICAL_LENGTH_LIMIT ? 'milliseconds' : 'seconds'
}

/** The same list when its times are milliseconds already. */
export function inMilliseconds<Span extends { start: Milliseconds; end: Milliseconds }>(
  spans: Span[],
  msPerUnit: 1 | 1000,
): Span[] {
  if (msPerUnit === 1) return spans
  const convert = (time: number) => Math.round(time * msPerUnit)
  return spans.map((span) => ({ ...span, start: convert(span.start), end: convert(span.end ?? span.start) }))
}

function latestTime(spans: readonly UnknownSpan[]): number {
  return spans.reduce((latest, { start, end }) => Math.max(latest, numberOr0(start), numberOr0(end ?? start)), 0)
}

function numberOr0(value: number): number {
  return Number.isFinite(value) ? value : 0
}

function isLength(duration: Seconds | undefined): duration is Seconds {
  return duration !== undefined && Number.isFinite(duration) && duration > 0
}

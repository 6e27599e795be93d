/** How long a transcription still needs, from its beats alone. The caller keeps the samples and passes the current time. */
import { MINUTE, SECOND } from '@shared/time/durations'

const STALL_DEFAULT_MS = 3 * MINUTE
const STALL_INTERVAL_MULTIPLE = 6
const STALL_FLOOR_MS = 45 * SECOND
const STALL_CEILING_MS = 10 * MINUTE
const STALL_MIN_GAPS = 3

const ETA_MIN_PERCENT = 3
const ETA_WINDOW_MS = 3 * MINUTE
const ETA_MIN_SAMPLES = 3
const ETA_MIN_SPAN_MS = 10 * SECOND

export interface ProgressSample {
  at: number
  percent: number
}

type TranscriptionEta =
  | { kind: 'unknown' }
  | { kind: 'not-enough-data' }
  | { kind: 'stalled'; sinceMs: number }
  | { kind: 'estimate'; remainingMs: number }

/** A job that beats every few seconds is called stalled sooner than one that reports once a minute. */
function resolveStallThresholdMs(samples: readonly ProgressSample[]): number {
  const gaps = samples
    .map(({ at }, index) => at - (samples[index - 1]?.at ?? at))
    .filter((gap) => gap > 0)
    .sort((a, b) => a - b)
  const median = gaps[Math.floor(gaps.length / 2)]
  if (median === undefined || gaps.length < STALL_MIN_GAPS) return STALL_DEFAULT_MS
  return Math.min(Math.max(median * STALL_INTERVAL_MULTIPLE, STALL_FLOOR_MS), STALL_CEILING_MS)
}

export function estimateTranscriptionEta(samples: readonly ProgressSample[], now: number): TranscriptionEta {
  const last = samples.at(-1)
  if (!last) return { kind: 'unknown' }
  const sinceMs = Math.max(0, now - last.at)
  if (sinceMs >= resolveStallThresholdMs(samples)) return { kind: 'stalled', sinceMs }

  const first = windowStart(samples, now)
  if (!first || last.percent >= 100 || last.percent < ETA_MIN_PERCENT) return { kind: 'not-enough-data' }
  const spanMs = last.at - first.at
  const gained = last.percent - first.percent
  if (spanMs < ETA_MIN_SPAN_MS || !(gained > 0)) return { kind: 'not-enough-data' }

  // Counted from now, so that the countdown runs on between beats.
  return { kind: 'estimate', remainingMs: Math.max(0, ((100 - last.percent) * spanMs) / gained - sinceMs) }
}

function windowStart(samples: readonly ProgressSample[], now: number): ProgressSample | undefined {
  const recent = samples.filter(({ at }) => at >= now - ETA_WINDOW_MS)
  return recent.length >= ETA_MIN_SAMPLES ? recent[0] : samples.at(-ETA_MIN_SAMPLES)
}

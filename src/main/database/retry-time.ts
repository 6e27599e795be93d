import { HOUR, type Milliseconds } from '@shared/time/durations'

/** Between two attempts at the same thing. */
export const LONGEST_PAUSE_MS = HOUR

/** Retries count from 0, and the last pause repeats. */
export function pauseBefore(retry: number, pausesMs: readonly Milliseconds[]): Milliseconds {
  return pausesMs[retry] ?? pausesMs.at(-1) ?? 0
}

/** For a query with the value `now`. An attempt that lies further ahead was planned while the clock was wrong. */
export function isDue(column: string): string {
  return `coalesce(${column}, 0) NOT BETWEEN @now + 1 AND @now + ${LONGEST_PAUSE_MS}`
}

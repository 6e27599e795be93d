import { HOUR } from '@shared/time/durations'

/** Between two attempts at the same thing. */
export const LONGEST_PAUSE_MS = HOUR

/** For a query with the value `now`. An attempt that lies further ahead was planned while the clock was wrong. */
export function isDue(column: string): string {
  return `coalesce(${column}, 0) NOT BETWEEN @now + 1 AND @now + ${LONGEST_PAUSE_MS}`
}

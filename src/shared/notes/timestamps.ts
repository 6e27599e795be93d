import type { Seconds } from '../time/durations'

/** A moment of the recording, as `momentStamp` and the models write it: [~5:04], [~12:30], [~1:02:03]. */
export const TIMESTAMP = /\[~(\d{1,2}:\d{2}(?::\d{2})?)\]/g

/** "12:30" is 750. What is not a time is 0. */
export function parseTimestamp(text: string): Seconds {
  const parts = text.split(':').map((part) => Number.parseInt(part, 10))
  if (parts.length < 2 || parts.some(Number.isNaN)) return 0
  return parts.reduce((total, part) => total * 60 + part)
}

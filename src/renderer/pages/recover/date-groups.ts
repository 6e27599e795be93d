/*
 * Sorts rows into date groups for display. Each row gets the first bucket that fits, tested from
 * the newest to the oldest.
 */
import type { MessageKey } from '@renderer/lib/i18n'
import { DAY } from '@shared/time/durations'
import type { recoverWords } from './words'

const WEEK = 7 * DAY

/** The newest first. */
const DATE_BUCKET_DEFS = [
  { id: 'today', label: 'recoverGroupToday' },
  { id: 'yesterday', label: 'recoverGroupYesterday' },
  { id: 'this-week', label: 'recoverGroupThisWeek' },
  { id: 'last-week', label: 'recoverGroupLastWeek' },
  { id: 'earlier-this-month', label: 'recoverGroupThisMonth' },
  { id: 'older', label: 'recoverGroupOlder' },
] as const satisfies { id: string; label: MessageKey<typeof recoverWords> }[]

type DateBucket = (typeof DATE_BUCKET_DEFS)[number]['id']

/** Weeks begin on Monday. */
export function bucketTimestamp(time: number, now: number): DateBucket {
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  // Sunday is day 0, so the shift makes it the last day: Sunday gives 6 days back, Monday 0, and
  // Wednesday (3 + 6) % 7 = 2.
  const monday = midnight - ((new Date(now).getDay() + 6) % 7) * DAY
  const firstOfMonth = new Date(midnight).setDate(1)
  if (time >= midnight) return 'today'
  if (time >= midnight - DAY) return 'yesterday'
  if (time >= monday) return 'this-week'
  if (time >= monday - WEEK) return 'last-week'
  // Early in a month this is rarely reached: on the 3rd, a time before last week is already before
  // the 1st and counts as older.
  return time >= firstOfMonth ? 'earlier-this-month' : 'older'
}

/** Without the buckets that are empty. */
export function groupRowsByDate<Row extends { createdAtMs: number }>(rows: readonly Row[], now: number) {
  return DATE_BUCKET_DEFS.map((bucket) => ({
    ...bucket,
    rows: rows.filter(({ createdAtMs }) => bucketTimestamp(createdAtMs, now) === bucket.id),
  })).filter(({ rows }) => rows.length > 0)
}

/*
 * Words how long ago a moment was, with the caller's own text below one minute.
 */
import { formatAgo } from '@renderer/lib/dates'
import { MINUTE, type Milliseconds } from '@shared/time/durations'

export function formatRelativeTime(time: Milliseconds, locale: string, justNow: string, now: Milliseconds): string {
  // A time that lies after now gives a negative difference, and so reads as just now too.
  return now - time < MINUTE ? justNow : formatAgo(now - time, locale, 'short')
}

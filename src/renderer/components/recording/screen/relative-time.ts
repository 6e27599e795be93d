import { DAY, HOUR, MINUTE, type Milliseconds } from '@shared/time/durations'

/** "5 min. ago". Always with a number, so that a list reads evenly. */
export function formatRelativeTime(time: Milliseconds, locale: string, justNow: string, now: Milliseconds): string {
  const age = now - time
  if (age < MINUTE) return justNow
  const [unit, length] =
    age < HOUR ? ['minute' as const, MINUTE] : age < DAY ? ['hour' as const, HOUR] : ['day' as const, DAY]
  return new Intl.RelativeTimeFormat(locale, { style: 'short', numeric: 'always' }).format(
    -Math.floor(age / length),
    unit,
  )
}

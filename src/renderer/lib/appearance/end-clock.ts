import { safeLocale } from '@renderer/lib/i18n'

/** An end on another day carries its weekday, so that midnight is never read as the morning of the start. */
export function formatEndClock(startMs: number, endMs: number, locale: string): string {
  const [start, end] = [new Date(startMs), new Date(endMs)]
  if (Number.isNaN(end.getTime())) return ''

  const clock = end.toLocaleTimeString(safeLocale(locale), { timeStyle: 'short' })
  if (Number.isNaN(start.getTime()) || start.toDateString() === end.toDateString()) return clock
  return `${end.toLocaleDateString(safeLocale(locale), { weekday: 'short' })} ${clock}`
}

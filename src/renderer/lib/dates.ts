/** Dates and lengths of time as people read them. What cannot be read gives an empty text, never an error. */

import { DAY, HOUR, MINUTE, type Milliseconds } from '@shared/time/durations'

const DATE_STYLES = {
  time: { timeStyle: 'short' },
  day: { day: 'numeric', month: 'short' },
  weekday: { weekday: 'short', day: 'numeric', month: 'short' },
  weekdayName: { weekday: 'long' },
  date: { dateStyle: 'medium' },
  month: { month: 'long', year: 'numeric' },
  full: { dateStyle: 'medium', timeStyle: 'short' },
} satisfies Record<string, Intl.DateTimeFormatOptions>

export type DateStyle = keyof typeof DATE_STYLES

/** Making a formatter costs a hundred times as much as using one. */
const formatters = new Map<string, Intl.DateTimeFormat>()

export function parseDate(value: unknown): Date | null {
  if (!(typeof value === 'string' || typeof value === 'number' || value instanceof Date)) return null
  const date = new Date(value)
  return Number.isNaN(date.getTime()) ? null : date
}

export function formatDate(value: unknown, style: DateStyle, locale: string): string {
  const date = parseDate(value)
  if (!date) return ''
  const key = `${locale} ${style}`
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat(locale, DATE_STYLES[style])
  formatters.set(key, formatter)
  return formatter.format(date)
}

/** "yesterday", "today" or "tomorrow", and otherwise the weekday and the date. */
export function dayWord(value: unknown, now: number, locale: string): string {
  const date = parseDate(value)
  if (!date) return ''
  // Rounded, because a day on which the clocks change is an hour shorter or longer.
  const days = Math.round((new Date(date).setHours(0, 0, 0, 0) - new Date(now).setHours(0, 0, 0, 0)) / DAY)
  if (Math.abs(days) > 1) return formatDate(date, 'weekday', locale)
  return new Intl.RelativeTimeFormat(locale, { numeric: 'auto' }).format(days, 'day')
}

/** "5 minutes ago", or "5 min. ago" in the short style. Always with a number, so that a list reads evenly. */
export function formatAgo(age: Milliseconds, locale: string, style: 'long' | 'short' = 'long'): string {
  const [unit, length] =
    age < HOUR ? (['minute', MINUTE] as const) : age < DAY ? (['hour', HOUR] as const) : (['day', DAY] as const)
  return new Intl.RelativeTimeFormat(locale, { style, numeric: 'always' }).format(-Math.floor(age / length), unit)
}

/** "m:ss", or "h:mm:ss" from one hour on. */
export function formatDurationSec(totalSeconds: number): string {
  if (!Number.isFinite(totalSeconds)) return ''
  const whole = Math.floor(Math.max(0, totalSeconds))
  const hours = Math.floor(whole / 3600)
  const minutes = Math.floor((whole % 3600) / 60)
  const seconds = twoDigits(whole % 60)
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${seconds}` : `${minutes}:${seconds}`
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}

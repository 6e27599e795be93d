import { formatEndClock } from '@renderer/lib/appearance'
import type { FlowView } from '@renderer/lib/calendar/grid'
import { formatGutterHour } from '@renderer/lib/calendar/home'
import { formatDate, formatDays } from '@renderer/lib/dates'
import { safeLocale, useT } from '@renderer/lib/i18n'
import { capitalize } from '@shared/speakers/introductions'
import { useMemo } from 'react'
import { calendarWords } from './words'

export function useCalendarFormat() {
  const { t, locale } = useT(calendarWords)
  return useMemo(
    () => ({
      t,
      locale,
      time: (time: Date) => formatDate(time, 'time', locale),
      endTime: (start: Date, end: Date) => formatEndClock(start.getTime(), end.getTime(), locale),
      hour: (hour: number) => formatGutterHour(hour, locale),
      weekdayShort: (day: Date) => formatDate(day, 'weekdayShort', locale).toLocaleUpperCase(safeLocale(locale)),
    }),
    [t, locale],
  )
}

/** Without AM or PM: the hours around it say which, and it has their narrow column. */
export function bareClock(time: Date, locale: string): string {
  const parts = new Intl.DateTimeFormat(locale, { timeStyle: 'short' }).formatToParts(time)
  return parts
    .map(({ type, value }) => (type === 'dayPeriod' ? '' : value))
    .join('')
    .trim()
}

/** A heading, such as "13 - 19 October 2025". */
export function periodTitle(view: FlowView, date: Date, days: readonly Date[], locale: string): string {
  const year = { year: 'numeric' } as const
  try {
    if (view === 'day')
      return capitalize(
        date.toLocaleDateString(locale, { ...year, day: 'numeric', weekday: 'long', month: 'long' }),
        locale,
      )
    if (view === 'month') return capitalize(formatDate(date, 'month', locale), locale)
    const [first = date, last = date] = [days[0], days.at(-1)]
    return formatDays(first, last, locale).replaceAll(/\s*[–—]\s*/g, ' - ')
  } catch {
    return date.toLocaleDateString()
  }
}

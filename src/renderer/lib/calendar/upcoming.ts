/** How the coming meetings stand in a list, and how one of them relates to a start that is pressed now. */

import { formatDate, startOfDay } from '@renderer/lib/dates'
import type { MessageValues } from '@renderer/lib/i18n'
import { MINUTE, type Milliseconds } from '@shared/time/durations'

/** Whoever records this soon before an event means that event. */
const NEAR_EVENT_MS = 30 * MINUTE

type StartTiming = 'unknown' | 'ended' | 'near' | 'later'

export function startEventTiming(event: { startTime?: unknown; endTime?: unknown }, now: Milliseconds): StartTiming {
  const { startTime, endTime } = event
  if (typeof startTime !== 'number' || !Number.isFinite(startTime)) return 'unknown'
  if (typeof endTime === 'number' && Number.isFinite(endTime) && endTime <= now) return 'ended'
  return startTime <= now + NEAR_EVENT_MS ? 'near' : 'later'
}

/** "14:30", or "Fri 14:30" for another day. */
export function eventTimeLabel(time: Milliseconds, now: Milliseconds, locale: string): string {
  const clock = formatDate(time, 'time', locale)
  const isToday = new Date(time).toDateString() === new Date(now).toDateString()
  return isToday ? clock : `${formatDate(time, 'weekdayShort', locale)} ${clock}`
}

type DayTranslator = (key: 'meetingUpcomingToday' | 'meetingUpcomingTomorrow', values: MessageValues) => string

function dayHeading(date: Date, today: Date, t: DayTranslator, locale: string): string {
  const label = formatDate(date, 'weekday', locale)
  const day = date.toDateString()
  if (day === today.toDateString()) return t('meetingUpcomingToday', { date: label })
  return day === startOfDay(today, 1).toDateString() ? t('meetingUpcomingTomorrow', { date: label }) : label
}

interface DayOfEvents<Event> {
  heading: string
  events: Event[]
}

/** Today and tomorrow are there also without an event. */
export function groupByDay<Event extends { startTime: Milliseconds }>(
  events: readonly Event[],
  today: Date,
  t: DayTranslator,
  locale: string,
): DayOfEvents<Event>[] {
  const headings = [today, startOfDay(today, 1)].map((day) => dayHeading(day, today, t, locale))
  const groups = new Map(headings.map((heading): [string, Event[]] => [heading, []]))
  for (const event of events) {
    const heading = dayHeading(new Date(event.startTime), today, t, locale)
    groups.set(heading, [...(groups.get(heading) ?? []), event])
  }
  return [...groups].map(([heading, ofDay]) => ({ heading, events: ofDay }))
}

/** Events as the meeting recorder takes them: from the connected calendars, or from this computer's copy. */

import { desktop, logFailure } from '@renderer/lib/desktop'
import { asRecordEvent, type CalendarRecordEvent, LOOKBACK_MS } from '@shared/calendar/auto-record'
import { DAY, type Milliseconds } from '@shared/time/durations'
import { getCalendarRange } from './requests'

export async function getRecordEvents(from: Milliseconds, to: Milliseconds): Promise<CalendarRecordEvent[]> {
  return asRecordEvents((await getCalendarRange(from, to)).events)
}

/** The same from this computer's copy. Never rejects. */
export async function getCachedCalendarEvents(from: Milliseconds, to: Milliseconds): Promise<CalendarRecordEvent[]> {
  const warning = '[calendar-autorecord] the calendar cache could not be read:'
  return asRecordEvents(await desktop.calendar.getEvents(from, to).catch(logFailure(warning)))
}

export async function lookupCachedEvent(id: string): Promise<CalendarRecordEvent | null> {
  const events = await getCachedCalendarEvents(Date.now() - LOOKBACK_MS, Date.now() + 7 * DAY)
  return events.find((event) => event.id === id) ?? null
}

export function asRecordEvents(list: unknown): CalendarRecordEvent[] {
  return Array.isArray(list) ? list.flatMap((event) => asRecordEvent(event) ?? []) : []
}

import { readJsonWithLimit } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { asRecordEvent, type CalendarRecordEvent, LOOKBACK_MS } from '@shared/calendar/auto-record'
import { isRecord } from '@shared/json'
import { DAY, type Milliseconds } from '@shared/time/durations'

/** The events that start in that time, as the cloud finds them in the connected calendars. */
export async function getCalendarRange(from: Milliseconds, to: Milliseconds): Promise<CalendarRecordEvent[]> {
  const range = { from: new Date(from).toISOString(), to: new Date(to).toISOString() }
  const reply = await readJsonWithLimit<unknown>(withQuery(apiPath`/calendar/events`, range))
  return readEvents(isRecord(reply) ? reply.events : null)
}

/** The same from this computer's copy, which knows no series. Never rejects. */
export async function getCachedCalendarEvents(from: Milliseconds, to: Milliseconds): Promise<CalendarRecordEvent[]> {
  const warning = '[calendar-autorecord] the calendar cache could not be read:'
  return readEvents(await desktop.calendar.getEvents(from, to).catch(logFailure(warning)))
}

export async function lookupCachedEvent(id: string, now = Date.now()): Promise<CalendarRecordEvent | null> {
  const events = await getCachedCalendarEvents(now - LOOKBACK_MS, now + 7 * DAY)
  return events.find((event) => event.id === id) ?? null
}

function readEvents(list: unknown): CalendarRecordEvent[] {
  return Array.isArray(list) ? list.flatMap((event) => asRecordEvent(event) ?? []) : []
}

/** Connected calendars and their events. The provider's side is a stand-in on this computer; see `provider-page.ts`. */

import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import {
  CALENDAR_PROVIDERS,
  type CalendarEventsReply,
  type CalendarProvider,
  type CloudCalendarEvent,
} from '@shared/cloud/calendar'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import { attendeeAddress, attendeeName } from '@shared/speakers/attendees'
import { DAY, type Milliseconds } from '@shared/time/durations'

/**
 * Length of one step in a weekly series, used to count occurrences and to shift all-day events.
 */
const WEEK = 7 * DAY
/**
 * Upper limit of one reply. With 2001 events the latest one is cut off and truncated becomes true;
 * with exactly 2000 it stays false.
 */
const MOST_EVENTS = 2000

/**
 * The two flags are separate: isValid turns false when the connection has ended, mayRead is false
 * when the user connected without allowing the calendar to be read. Calendars are listed when both
 * are true.
 */
interface Connection {
  provider: CalendarProvider
  isValid: boolean
  mayRead: boolean
}

/**
 * The flags are stored as 0 and 1 and compared with 1 here. The order by provider also decides
 * which expired connection readCalendars names in its message.
 */
export function listConnections(store: Store, userId: string): Connection[] {
  type Row = { provider: CalendarProvider; is_valid: number; may_read: number }
  const sql = 'SELECT provider, is_valid, may_read FROM calendar_connections WHERE user_id = ? ORDER BY provider'
  return store
    .all<Row>(sql, userId)
    .map(({ provider, is_valid, may_read }) => ({ provider, isValid: is_valid === 1, mayRead: may_read === 1 }))
}

/**
 * The row is replaced as a whole, so a caller has to pass both flags even when just one of them
 * changes.
 */
export function setConnection(store: Store, userId: string, { provider, isValid, mayRead }: Connection): void {
  store.run(
    'INSERT OR REPLACE INTO calendar_connections (user_id, provider, is_valid, may_read) VALUES (?, ?, ?, ?)',
    userId,
    provider,
    Number(isValid),
    Number(mayRead),
  )
}

/**
 * Without a row there is no warning either. Ending a connection through setConnection with isValid
 * false keeps the row, and readCalendars then reports it as expired.
 */
export function removeConnection(store: Store, userId: string, provider: CalendarProvider): void {
  store.run('DELETE FROM calendar_connections WHERE user_id = ? AND provider = ?', userId, provider)
}

/** Every account has these two with each provider. */
const CALENDAR_KINDS = ['own', 'holidays'] as const
type CalendarKind = (typeof CALENDAR_KINDS)[number]

/**
 * Not stored itself: listCalendars derives it from the connections and the hidden ids.
 */
interface ConnectedCalendar {
  id: string
  provider: CalendarProvider
  kind: CalendarKind
  isShown: boolean
}

/**
 * What is stored is the hiding, not the showing, so the calendars of a new connection are shown
 * until the user hides them. Connections that are expired or may not be read contribute none.
 */
export function listCalendars(store: Store, userId: string): ConnectedCalendar[] {
  const sql = 'SELECT calendar_id FROM hidden_calendars WHERE user_id = ?'
  const hidden = new Set(store.all<{ calendar_id: string }>(sql, userId).map((row) => row.calendar_id))
  return listConnections(store, userId)
    .filter(({ isValid, mayRead }) => isValid && mayRead)
    .flatMap(({ provider }) =>
      CALENDAR_KINDS.map((kind) => {
        // For example "google-own" or "outlook-holidays". Rows in hidden_calendars hold this same
        // text, so with another format the calendars hidden earlier would show up again.
        const id = `${provider}-${kind}`
        return { id, provider, kind, isShown: !hidden.has(id) }
      }),
    )
}

/**
 * Showing deletes the row that hides the calendar, and hiding adds it. Either can be repeated:
 * deleting a row that is not there does nothing, and OR IGNORE passes over one that is there
 * already.
 */
export function showCalendar(store: Store, userId: string, calendarId: string, isShown: boolean): void {
  const sql = isShown
    ? 'DELETE FROM hidden_calendars WHERE user_id = ? AND calendar_id = ?'
    : 'INSERT OR IGNORE INTO hidden_calendars (user_id, calendar_id) VALUES (?, ?)'
  // Both statements take the user first and the calendar second, so one call serves either.
  store.run(sql, userId, calendarId)
}

/** What goes on in that time, the earliest first. */
export function readCalendars(store: Store, userId: string, from: Milliseconds, to: Milliseconds): CalendarEventsReply {
  // Read here as well as inside listCalendars, because that one drops the very connections the
  // warnings below are about.
  const connections = listConnections(store, userId)
  // Each calendar gives its own list, so the sort has to come after they are joined, and before
  // the cut, which then loses the latest events and not those of one provider.
  const events = listCalendars(store, userId)
    .filter(({ isShown }) => isShown)
    .flatMap(({ provider, kind }) =>
      kind === 'own' ? readEvents(store, userId, provider, from, to) : holidays(provider, from, to),
    )
    .sort((a, b) => a.startTime - b.startTime)
  // An expired connection does not stop the read: events of the other connections are still
  // returned beside the error. The message names the first expired provider, while the warnings
  // list each of them.
  const expired = connections.filter(({ isValid }) => !isValid)
  const [first] = expired
  return {
    events: events.slice(0, MOST_EVENTS),
    ...(first && {
      error: 'token_expired',
      message: fillMainString(FAILURE_SENTENCES.calendarExpired, { provider: PROVIDER_NAMES[first.provider] }),
    }),
    warnings: [
      ...expired.map(({ provider }) => ({ provider, code: 'token_expired' })),
      ...permissionWarnings(connections),
    ],
    truncated: events.length > MOST_EVENTS,
  }
}

/**
 * Names as the user reads them. The Record type makes the compiler ask for a name as soon as a
 * provider is added.
 */
export const PROVIDER_NAMES: Record<CalendarProvider, string> = { google: 'Google', outlook: 'Microsoft' }

/**
 * Expired connections are passed over, since readCalendars already warns about them with
 * token_expired. So a connection gets one warning at most.
 */
export function permissionWarnings(connections: readonly Connection[]): { provider: string; code: string }[] {
  return connections
    .filter(({ isValid, mayRead }) => isValid && !mayRead)
    .map(({ provider }) => ({
      provider,
      code: provider === 'google' ? 'calendar_permission_missing' : 'calendar_access_denied',
    }))
}

/**
 * A weekly event is stored once, with the times of its first occurrence; the later ones are worked
 * out on reading. An all-day event from the calendar page starts at midnight UTC and ends a day
 * later, not at local midnight.
 */
export interface StoredEvent {
  id: string
  title: string
  startsAt: Milliseconds
  endsAt: Milliseconds
  isAllDay: boolean
  isWeekly: boolean
  /** "Ann Berg <ann@example.com>", or the name or the address alone. */
  attendees: string[]
  /**
   * When null, the field is left out of the event that readEvents returns.
   */
  meetingUrl: string | null
}

/**
 * The row as the table has it: flags as numbers and the attendees as JSON text.
 */
interface EventRow {
  id: string
  title: string
  starts_at: number
  ends_at: number
  is_all_day: number
  is_weekly: number
  attendees_json: string
  meeting_url: string | null
}

/**
 * Takes no time range, because a weekly event that began long ago can still fall into the range
 * asked for. Choosing by time is left to occurrencesOf. The id settles the order of events that
 * start together.
 */
export function listStoredEvents(store: Store, userId: string, provider: CalendarProvider): StoredEvent[] {
  const sql = 'SELECT * FROM calendar_events WHERE user_id = ? AND provider = ? ORDER BY starts_at, id'
  return store.all<EventRow>(sql, userId, provider).map((row) => ({
    id: row.id,
    title: row.title,
    startsAt: row.starts_at,
    endsAt: row.ends_at,
    isAllDay: row.is_all_day === 1,
    isWeekly: row.is_weekly === 1,
    attendees: parseTexts(row.attendees_json),
    meetingUrl: row.meeting_url,
  }))
}

/** With the id of an event that is there, it takes that one's place. */
export function storeEvent(
  store: Store,
  userId: string,
  provider: CalendarProvider,
  { id, ...event }: Omit<StoredEvent, 'id'> & { id?: string },
): void {
  // The WHERE of the update keeps a known id from changing an event of another user or provider;
  // the row then stays as it is and no error is raised. An empty id, as the form sends for a new
  // event, counts as none and gets a random one. The converted flags and attendees must follow the
  // spread, or the raw values would overwrite them.
  store.run(
    `INSERT INTO calendar_events
       (id, user_id, provider, title, starts_at, ends_at, is_all_day, is_weekly, attendees_json, meeting_url)
     VALUES (:id, :userId, :provider, :title, :startsAt, :endsAt, :isAllDay, :isWeekly, :attendees, :meetingUrl)
     ON CONFLICT (id) DO UPDATE SET
       title = :title, starts_at = :startsAt, ends_at = :endsAt, is_all_day = :isAllDay, is_weekly = :isWeekly,
       attendees_json = :attendees, meeting_url = :meetingUrl
     WHERE user_id = :userId AND provider = :provider`,
    {
      ...event,
      id: id || randomUUID(),
      userId,
      provider,
      isAllDay: Number(event.isAllDay),
      isWeekly: Number(event.isWeekly),
      attendees: JSON.stringify(event.attendees),
    },
  )
}

/**
 * A weekly event is a single row, so the whole series goes. An id that is unknown or belongs to
 * another user deletes nothing and raises no error.
 */
export function deleteEvent(store: Store, userId: string, id: string): void {
  store.run('DELETE FROM calendar_events WHERE user_id = ? AND id = ?', userId, id)
}

function readEvents(
  store: Store,
  userId: string,
  provider: CalendarProvider,
  from: Milliseconds,
  to: Milliseconds,
): CloudCalendarEvent[] {
  // Each week of a series needs an id of its own, such as "abc_3" for week 3 of event "abc", so
  // that an answer about one meeting does not cover the others. externalId and seriesId still lead
  // back to the stored event.
  return listStoredEvents(store, userId, provider).flatMap((event) =>
    occurrencesOf(event, from, to).map(({ week, startTime, endTime }) => ({
      id: event.isWeekly ? `${event.id}_${week}` : event.id,
      provider,
      externalId: event.id,
      title: event.title,
      startTime,
      endTime,
      attendees: event.attendees,
      attendeeDetails: event.attendees.map((each) => ({ name: attendeeName(each), email: attendeeAddress(each) })),
      ...(event.meetingUrl && { meetingUrl: event.meetingUrl }),
      seriesId: event.isWeekly ? event.id : null,
    })),
  )
}

/** Numbered from the first one, so that each keeps its id when the series moves. */
function occurrencesOf(event: StoredEvent, from: Milliseconds, to: Milliseconds) {
  // An estimate in weeks of exactly seven days, begun one week early as a margin. If the range
  // starts 10 weeks after the first occurrence ended, this gives 10 - 1 = 9. Never below 0, as a
  // series has nothing before its first occurrence.
  const first = event.isWeekly ? Math.max(0, Math.floor((from - event.endsAt) / WEEK) - 1) : 0
  // Rounded up: a range that ends 2.5 weeks after the first start gives 3. If it ends 3 weeks
  // before that start, last is -3, the length becomes 0 and no occurrence is made.
  const last = event.isWeekly ? Math.ceil((to - event.startsAt) / WEEK) : 0
  // The estimate may hold a week too many at either end, and the filter drops those by their real
  // times. An event that ends exactly at from, or starts exactly at to, is out.
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => {
    const week = first + index
    return {
      week,
      startTime: inWeeks(event.startsAt, week, event.isAllDay),
      endTime: inWeeks(event.endsAt, week, event.isAllDay),
    }
  }).filter(({ startTime, endTime }) => startTime < to && endTime > from)
}

/** A meeting at ten stays at ten when the clocks change. */
function inWeeks(time: Milliseconds, weeks: number, isAllDay: boolean): Milliseconds {
  // All-day times lie on midnight UTC, which has no clock changes, so adding exact weeks keeps
  // them there.
  if (isAllDay) return time + weeks * WEEK
  const date = new Date(time)
  // setDate works in local time and keeps the hour. It also carries over the end of a month: 29
  // January plus one week is day 36, which becomes 5 February.
  return date.setDate(date.getDate() + weeks * 7)
}

/**
 * Months count from 0, as Date.UTC takes them, so 11 is December.
 */
const HOLIDAYS = [
  { month: 0, day: 1, title: 'New Year’s Day' },
  { month: 11, day: 25, title: 'Christmas Day' },
]

/** The few that are the same in most places. A provider's own calendar knows those of a country. */
function holidays(provider: CalendarProvider, from: Milliseconds, to: Milliseconds): CloudCalendarEvent[] {
  // Every year the range touches is tried, then filtered. From 30 December 2024 to 2 January 2025
  // makes four candidates in two years, of which New Year’s Day 2025 is left.
  const [firstYear, lastYear] = [from, to].map((time) => new Date(time).getUTCFullYear()) as [number, number]
  const years = Array.from({ length: lastYear - firstYear + 1 }, (_, index) => firstYear + index)
  return years
    .flatMap((year) =>
      HOLIDAYS.map(({ month, day, title }) => {
        // A whole day in UTC, the same form that all-day events have.
        const startTime = Date.UTC(year, month, day)
        // Built from the date alone, so the same holiday has the same id at each read, for example
        // "google-holiday-2025-12-25".
        const id = `${provider}-holiday-${year}-${month + 1}-${day}`
        return { id, externalId: id, title, startTime, endTime: startTime + DAY }
      }),
    )
    .filter(({ startTime, endTime }) => startTime < to && endTime > from)
    .map((holiday) => ({ ...holiday, provider, attendees: [], organizer: 'holidays@calendar.local' }))
}

/**
 * Takes any value, so it can check a query parameter that may be absent as well as the provider of
 * an event.
 */
export function isCalendarProvider(name: unknown): name is CalendarProvider {
  return CALENDAR_PROVIDERS.some((provider) => provider === name)
}

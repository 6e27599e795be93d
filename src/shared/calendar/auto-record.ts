/** Which meetings of the calendar are recorded by themselves, and when. */

import { isRecord, parseJson } from '../json'
import { DAY, HOUR, MINUTE, type Milliseconds, SECOND, type Seconds } from '../time/durations'

/** What the person gets to stop a recording before it starts by itself. */
export const AUTO_RECORD_COUNTDOWN_MS = 20 * SECOND
/** A meeting that has gone on for longer is not recorded from its middle. */
export const AUTO_RECORD_LATE_MS = 5 * MINUTE
/** Anything longer is a day out, not a meeting. */
export const MAX_EVENT_DURATION_MS = 12 * HOUR
/** How long ago a meeting may have begun that goes on now. */
export const LOOKBACK_MS = 12 * HOUR

export interface AutoRecordRules {
  /** The end of each meeting that has a switch of its own, by its id. The time only says when to forget the switch. */
  events: Record<string, Milliseconds>
  /** Series of which every meeting is recorded. */
  series: string[]
}

/** An event of the calendar, whether the cloud or this computer's copy has named it. */
export interface CalendarRecordEvent {
  id: string
  /** Whose calendar it is in. */
  provider?: string
  title: string
  startTime: Milliseconds
  endTime: Milliseconds
  attendees: string[]
  meetingUrl?: string
  description?: string
  /** Null for an event that does not repeat, and in this computer's copy. */
  seriesId: string | null
}

/** Whatever is damaged is left out. */
export function parseRules(stored: unknown): AutoRecordRules {
  const value = typeof stored === 'string' ? parseJson(stored) : stored
  const { events, series } = isRecord(value) ? value : {}
  const ends = Object.entries(isRecord(events) ? events : {})
  return {
    events: Object.fromEntries(ends.filter((entry): entry is [string, number] => Number.isFinite(entry[1]))),
    series: Array.isArray(series) ? series.filter((id) => typeof id === 'string' && id !== '') : [],
  }
}

export function setEventRule(
  rules: AutoRecordRules,
  id: string,
  endTime: Milliseconds,
  isOn: boolean,
): AutoRecordRules {
  const { [id]: _, ...others } = rules.events
  return { ...rules, events: isOn ? { ...others, [id]: endTime } : others }
}

export function setSeriesRule(rules: AutoRecordRules, id: string, isOn: boolean): AutoRecordRules {
  const others = rules.series.filter((each) => each !== id)
  return { ...rules, series: isOn ? [...others, id] : others }
}

/** Forgets the switches of meetings that ended more than a day ago. */
export function pruneRules(rules: AutoRecordRules, now: Milliseconds): AutoRecordRules {
  const events = Object.entries(rules.events).filter(([, endTime]) => endTime >= now - DAY)
  return { ...rules, events: Object.fromEntries(events) }
}

export function eventIsAutoRecorded(
  { events, series }: AutoRecordRules,
  { id, seriesId }: Pick<CalendarRecordEvent, 'id' | 'seriesId'>,
): boolean {
  return Object.hasOwn(events, id) || (seriesId !== null && series.includes(seriesId))
}

export function hasAnyRule({ events, series }: AutoRecordRules): boolean {
  return series.length > 0 || Object.keys(events).length > 0
}

/** The meeting whose recording starts now. `handled` has the ids of those that were started or refused before. */
export function pickDueAutoRecord(
  events: CalendarRecordEvent[],
  rules: AutoRecordRules,
  now: Milliseconds,
  handled: ReadonlySet<string>,
): CalendarRecordEvent | null {
  const due = events.filter((event) => {
    const { id, startTime, endTime } = event
    const isTime = now >= startTime - AUTO_RECORD_COUNTDOWN_MS && now <= startTime + AUTO_RECORD_LATE_MS
    const isMeeting = endTime > now && endTime - startTime < MAX_EVENT_DURATION_MS
    return id !== '' && !handled.has(id) && isTime && isMeeting && eventIsAutoRecorded(rules, event)
  })
  return due.toSorted((a, b) => a.startTime - b.startTime)[0] ?? null
}

/** With the meeting, but never before the person has had the whole countdown. */
export function recordStartAt(startTime: Milliseconds, now: Milliseconds): Milliseconds {
  return Math.max(startTime, now + AUTO_RECORD_COUNTDOWN_MS)
}

export function secondsLeft(until: Milliseconds, now: Milliseconds): Seconds {
  return Math.max(0, Math.ceil((until - now) / SECOND))
}

/** Null when it lacks what every event has. */
export function asRecordEvent(raw: unknown): CalendarRecordEvent | null {
  if (!isRecord(raw)) return null
  const { id, provider, title, startTime, endTime, attendees, meetingUrl, description, seriesId } = raw
  if (typeof id !== 'string' || typeof title !== 'string') return null
  if (typeof startTime !== 'number' || typeof endTime !== 'number') return null
  const guests = typeof attendees === 'string' ? parseJson(attendees) : attendees
  return {
    id,
    ...(typeof provider === 'string' && { provider }),
    title,
    startTime,
    endTime,
    attendees: Array.isArray(guests) ? guests.map(attendeeLabel).filter(Boolean) : [],
    ...(typeof meetingUrl === 'string' && meetingUrl && { meetingUrl }),
    ...(typeof description === 'string' && { description }),
    seriesId: typeof seriesId === 'string' ? seriesId : null,
  }
}

/** A guest's name, else the address. */
function attendeeLabel(guest: unknown): string {
  if (typeof guest === 'string') return guest
  const { name, email } = isRecord(guest) ? guest : {}
  return ([name, email].find((text) => typeof text === 'string' && text !== '') as string | undefined) ?? ''
}

/** Where the start screen is ready to record that event. */
export function calendarRecordPath(eventId: string): string {
  return `/record?tab=meeting&calrec=${encodeURIComponent(eventId)}`
}

/** How Home and the calendar hand a meeting to the Record page, and Home one to the calendar. */

import { asRecordEvent, type CalendarRecordEvent } from '@shared/calendar/auto-record'
import type { CollectionLabel } from '@shared/cloud/collections'
import { isNonEmptyText, isRecord } from '@shared/json'
import { attendeeAddress } from '@shared/speakers/attendees'
import { type FlowMeeting, type Guest, guestLabel, guestsWithoutRooms, meetingKey } from './meetings'

export const RECORD_MEETING_PATH = '/record'

interface RecordMeetingState {
  calendarEvent: Omit<CalendarRecordEvent, 'id'> & {
    eventId: string
    /** Where the recording will be filed. */
    collection: CollectionLabel | null
  }
}

/** The navigation state for `RECORD_MEETING_PATH`. */
export function recordMeetingState(meeting: FlowMeeting, collection: CollectionLabel | null): RecordMeetingState {
  const { id, title, startTime, endTime, meetingUrl, description, seriesId } = meeting
  return {
    calendarEvent: {
      title,
      startTime,
      endTime,
      attendees: guestsWithoutRooms(meeting).map(attendeeText),
      ...(isWebAddress(meetingUrl) && { meetingUrl }),
      description,
      eventId: id,
      seriesId: seriesId ?? null,
      collection,
    },
  }
}

/** "Ann Berg <ann@example.com>", as the calendar has it: the recording's follow-up e-mail goes to these addresses. */
function attendeeText(guest: Guest): string {
  const [label, address] = [guestLabel(guest), attendeeAddress(guest.email ?? '')]
  if (!address) return label
  return label.includes('@') ? address : `${label} <${address}>`
}

export function isWebAddress(address: string | undefined): address is string {
  return ['http:', 'https:'].includes(URL.parse(address ?? '')?.protocol ?? '')
}

/** The navigation state with which the calendar opens at this meeting. */
export function shownMeetingState(meeting: FlowMeeting) {
  return { shownMeeting: { key: meetingKey(meeting), startTime: meeting.startTime } }
}

export function shownMeetingOf(state: unknown): { key: string; startTime: number } | null {
  const shown = isRecord(state) ? state.shownMeeting : null
  if (!isRecord(shown) || typeof shown.key !== 'string' || typeof shown.startTime !== 'number') return null
  return { key: shown.key, startTime: shown.startTime }
}

/** What ties the recording to its event. Nothing for a state that names none. */
export function startCalendarRefFromState(state: unknown): { eventId?: string; seriesId: string | null } | undefined {
  if (!isRecord(state)) return undefined
  const eventId = isNonEmptyText(state.eventId) ? state.eventId : undefined
  const seriesId = isNonEmptyText(state.seriesId) ? state.seriesId : null
  return eventId || seriesId ? { eventId, seriesId } : undefined
}

/** The meeting that the page was opened for, with where it goes. Null when it was opened in another way. */
export function meetingOfRecordState(
  state: unknown,
): { event: CalendarRecordEvent; collection: CollectionLabel | null } | null {
  const given = isRecord(state) ? state.calendarEvent : null
  const ref = startCalendarRefFromState(given)
  if (!isRecord(given) || !ref?.eventId) return null
  const event = asRecordEvent({ ...given, id: ref.eventId, seriesId: ref.seriesId })
  const { collection } = given
  const isCollection = isRecord(collection) && isNonEmptyText(collection.id)
  return event && { event, collection: isCollection ? (collection as unknown as CollectionLabel) : null }
}

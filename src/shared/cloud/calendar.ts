import type { Milliseconds } from '../time/durations'

/** `outlook` is shown as Microsoft. */
export const CALENDAR_PROVIDERS = ['google', 'outlook'] as const
export type CalendarProvider = (typeof CALENDAR_PROVIDERS)[number]

export interface CalendarGuest {
  name?: string | null
  email?: string | null
}

/** An event of a connected calendar. One of a series has an id of its own. */
export interface CloudCalendarEvent {
  id: string
  provider: string
  externalId: string
  title: string
  description?: string
  startTime: Milliseconds
  endTime: Milliseconds
  attendees: string[]
  attendeeDetails?: CalendarGuest[]
  meetingUrl?: string
  organizer?: string
  seriesId?: string | null
}

/** `GET /calendar/events` with `from` and `to` (ISO times), or with `windowMinutes` from now on. */
export interface CalendarEventsReply {
  events: CloudCalendarEvent[]
  /** `token_expired` when the provider no longer shows the calendar to us. */
  error?: string
  message?: string
  /** Whose events are missing, and why. */
  warnings?: CalendarWarning[]
  /** There are more events than were sent. */
  truncated?: boolean
}

export interface CalendarWarning {
  provider: string
  code: string
}

/** `GET /calendar/connections` */
export interface CalendarConnectionsReply {
  connections: CalendarConnection[]
}

export interface CalendarConnection {
  provider: string
  connected: boolean
  /** Whose calendar it is. */
  email?: string | null
  /** It was connected, and the provider has ended that. */
  expired?: boolean
}

/** `GET /calendar/auth/:provider?source=desktop` */
export type CalendarAuthReply = { authUrl: string } | { error: string }

/** `POST /calendar/events/:id/prep` */
export interface CalendarPrepReply {
  eventId: string
  /** Markdown; null when there is nothing to say yet. */
  brief: string | null
  sources: CalendarPrepSource[]
  openItems: CalendarPrepItem[]
  generatedAt: string
  cached: boolean
}

/** A recording that the brief was written from. */
interface CalendarPrepSource {
  transcriptId: string
  title: string
  createdAt: string
}

interface CalendarPrepItem {
  transcriptId: string
  key: string
  action: string
  owner: string | null
  due: string | null
}

/** `GET /action-items?limit`: what is still to do in all recordings, the newest first. */
export interface OpenActionItemsReply {
  items: OpenActionItem[]
  openTotal: number
}

export interface OpenActionItem {
  transcriptId: string
  key: string
  action: string
  owner: string | null
  due: string | null
  recordingName: string
  recordingAt: string | null
}

/** `GET /onboarding/next-meeting-prompt?client=desktop&transcriptId` */
export interface NextMeetingPromptReply {
  show: boolean
  reason: string
}

/** `GET /calendar-matches`: which meetings the user's recordings may have been, the newest first. */
export interface CalendarMatchReview {
  recordings: CalendarMatchRecording[]
}

export interface CalendarMatchRecording {
  mediaId: string
  transcriptId: string
  name: string
  startTime: Milliseconds
  /** In the order of the day. Several are confirmed when one was recorded after the other. */
  events: CalendarMatchEvent[]
}

export interface CalendarMatchEvent {
  provider: CalendarProvider
  eventId: string
  title: string
  startTime: Milliseconds
  endTime: Milliseconds
  /** Without rooms and the user. */
  guests: CalendarGuest[]
  state: CalendarMatchState
}

export type CalendarMatchState = 'open' | 'confirmed' | 'rejected'

/** `reset` withdraws every answer about the recording. */
export type CalendarMatchDecision = 'confirm' | 'reject' | 'reset'

/** `POST /calendar-matches/decide`. Without an event, the answer is about all that are still open. */
export interface CalendarMatchAnswer {
  mediaId: string
  decision: CalendarMatchDecision
  provider?: CalendarProvider
  eventId?: string
}

export interface CalendarMatchDecided {
  mediaId: string
  decision: CalendarMatchDecision
  states: Pick<CalendarMatchEvent, 'provider' | 'eventId' | 'state'>[]
}

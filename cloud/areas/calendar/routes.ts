/*
 * Builds the HTTP routes of a user's calendars: connecting providers, reading events, writing a
 * brief for one event, choosing which calendars show, and matching events to recordings. The
 * handlers take the store and the user from the request context, check what the client sent, and
 * hand the rest to functions that get the store and the user's id, or the whole user. Whatever
 * can't be served is refused by throwing, so a handler that reaches its return has valid input.
 * The last route decides whether to suggest connecting a calendar to somebody who hasn't.
 */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { readBody, readCount, readQuery, text } from '@cloud/http/input'
import { invalid, notFound } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import {
  CALENDAR_PROVIDERS,
  type CalendarAuthReply,
  type CalendarConnectionsReply,
  type CalendarEventsReply,
  type CalendarMatchDecided,
  type CalendarMatchReview,
  type CalendarPrepReply,
  type NextMeetingPromptReply,
} from '@shared/cloud/calendar'
import { DAY, MINUTE } from '@shared/time/durations'
import type { Context } from 'hono'
import * as z from 'zod'
import { MeetingBriefs } from './brief'
import {
  isCalendarProvider,
  listCalendars,
  listConnections,
  PROVIDER_NAMES,
  permissionWarnings,
  readCalendars,
  removeConnection,
  showCalendar,
} from './events'
import { decideMatch, listMatches } from './matches'
import { providerUrlOf } from './provider-page'

/** A month as the calendar page shows it, and some more. */
const LONGEST_RANGE = 100 * DAY
/** An event is looked up by its id among those of this time. */
const BRIEFED_AHEAD = 60 * DAY

/**
 * A time must carry Z or an offset such as +02:00. Without one, Date.parse would read it in the
 * server's own time zone and shift the range.
 */
const time = z.iso.datetime({ offset: true })
const id = text(2000, 1)

/**
 * The schema doesn't tie these fields together: a 'confirm' without an eventId passes here and
 * reaches decideMatch as it is.
 */
const matchAnswer = {
  mediaId: id,
  decision: z.enum(['confirm', 'reject', 'reset']),
  provider: z.enum(CALENDAR_PROVIDERS).optional(),
  eventId: id.optional(),
}

export function calendarRoutes(model: LanguageModel) {
  // Made once for the router, so its requests share one instance.
  const briefs = new MeetingBriefs(model)
  return userRouter()
    .get('/calendar/connections', (c) => {
      const { store, user } = c.var
      const known = new Map(listConnections(store, user.id).map((each) => [each.provider, each]))
      // Goes through the fixed list of providers, so one without a connection is listed too.
      // isValid has three outcomes: true is connected, false is expired, and undefined, for no
      // connection, is neither.
      const connections = CALENDAR_PROVIDERS.map((provider) => {
        const isValid = known.get(provider)?.isValid
        return { provider, connected: isValid === true, expired: isValid === false, email: isValid ? user.email : null }
      })
      return c.json<CalendarConnectionsReply>({ connections })
    })

    .get('/calendar/auth/:provider', (c) => {
      const provider = c.req.param('provider')
      if (!isCalendarProvider(provider)) throw notFound('Calendar provider')
      return c.json<CalendarAuthReply>({ authUrl: providerUrlOf(c.var, { provider, userId: c.var.user.id }) })
    })

    .post('/calendar/disconnect/:provider', (c) => {
      const provider = c.req.param('provider')
      if (!isCalendarProvider(provider)) throw notFound('Calendar provider')
      removeConnection(c.var.store, c.var.user.id, provider)
      return c.json({ success: true })
    })

    .get('/calendar/events', (c) => {
      const now = c.var.store.now()
      const minutes = readCount(c, 'windowMinutes')
      // A window counts from now, so windowMinutes=30 asks for the next 1,800,000 ms, and from and
      // to are not read at all. Without a count, or with zero, both must be given.
      const from = minutes ? now : Date.parse(readQuery(c, 'from', time))
      const to = minutes ? now + minutes * MINUTE : Date.parse(readQuery(c, 'to', time))
      // Equal ends pass, and so does a span of exactly 100 days. The check covers the window as
      // well: more than 144,000 minutes is refused.
      if (to < from || to - from > LONGEST_RANGE) throw invalid('to must lie after from, and at most 100 days later')
      return c.json<CalendarEventsReply>(readCalendars(c.var.store, c.var.user.id, from, to))
    })

    .post('/calendar/events/:id/prep', async (c) => {
      const { store, user } = c.var
      const now = store.now()
      // The event is searched for among those from a day ago to 60 days ahead. One outside that
      // time gives a 404 even if the calendar page can show it, since that page may ask for other
      // ranges.
      const { events } = readCalendars(store, user.id, now - DAY, now + BRIEFED_AHEAD)
      const event = events.find(({ id }) => id === c.req.param('id'))
      if (!event) throw notFound('Event')
      // The request's signal goes along, so that the writing can end when the client hangs up.
      return c.json<CalendarPrepReply>(await briefs.write(store, user.id, user.full_name, event, c.req.raw.signal))
    })

    .get('/calendar/calendars', (c) => {
      const { store, user } = c.var
      // Clients know Outlook as 'microsoft', so the provider is renamed in the reply only; the
      // label is still looked up under the stored name. A calendar that isn't the user's own is
      // presented as a holiday calendar.
      const calendars = listCalendars(store, user.id).map(({ id, provider, kind, isShown }) => ({
        id,
        provider: provider === 'outlook' ? 'microsoft' : provider,
        name: kind === 'own' ? user.email : `Holidays (${PROVIDER_NAMES[provider]})`,
        primary: kind === 'own',
        color: kind === 'own' ? '#3b6fd4' : '#6b8e23',
        enabled: isShown,
      }))
      return c.json({ calendars, warnings: permissionWarnings(listConnections(store, user.id)) })
    })

    .post('/calendar/calendars/visibility', async (c) => {
      const { calendarId, enabled } = await readBody(c, { calendarId: text(200, 1), enabled: z.boolean() })
      const { store, user } = c.var
      // The id comes from the client, so it must be among this user's calendars before anything is
      // changed.
      if (!listCalendars(store, user.id).some(({ id }) => id === calendarId)) throw notFound('Calendar')
      showCalendar(store, user.id, calendarId, enabled)
      return c.json({ success: true, calendarId, enabled })
    })

    .get('/calendar-matches', reviewMatches)
    .post('/calendar-matches/run', reviewMatches)

    .post('/calendar-matches/decide', async (c) =>
      c.json<CalendarMatchDecided>(decideMatch(c.var.store, c.var.user, await readBody(c, matchAnswer))),
    )

    .get('/onboarding/next-meeting-prompt', (c) => {
      const reason = reasonToConnect(c.var.store, c.var.user.id, c.req.query('transcriptId'))
      return c.json<NextMeetingPromptReply>({ show: reason !== null, reason: reason ?? '' })
    })
}

/** Each review matches anew, so `run` has nothing of its own to do. */
function reviewMatches(c: Context<UserEnv>) {
  return c.json<CalendarMatchReview>({ recordings: listMatches(c.var.store, c.var.user) })
}

/** For somebody who has recorded a meeting and has no calendar here. Null after "Not now". */
function reasonToConnect(store: Store, userId: string, transcriptId?: string): string | null {
  const isDismissed = store.get(
    "SELECT 1 FROM onboarding_steps WHERE user_id = ? AND step = 'next_meeting_prompt_dismissed'",
    userId,
  )
  // Either one settles the matter, so the transcripts are not searched for a user who said no or
  // has a connection, even an expired one.
  if (isDismissed || listConnections(store, userId).length > 0) return null
  // Without a transcriptId the last condition holds for each row, so one finished meeting among
  // the user's undeleted ones is enough. With an id, only that transcript counts. An absent id is
  // bound as null because the query tests for NULL.
  const hasMeeting = store.get(
    `SELECT 1 FROM transcripts JOIN work_sessions AS session ON session.id = session_id
     WHERE user_id = :userId AND deleted_at IS NULL AND status = 'completed' AND source_type LIKE '%meeting%'
       AND (:transcriptId IS NULL OR transcripts.id = :transcriptId)`,
    { userId, transcriptId: transcriptId ?? null },
  )
  return hasMeeting ? 'meeting_recorded' : null
}

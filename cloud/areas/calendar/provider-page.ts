/**
 * Stands in for a calendar provider: it asks whether Quorvel may see the calendar, and then is that calendar. Whoever
 * opens it must come from the application's window, and the address names the account and is signed.
 */

import { readForm } from '@cloud/http/input'
import { openRouter, type ServiceEnv } from '@cloud/http/router'
import { type Field, fields, intro } from '@cloud/pages/markup'
import { renderEnding, renderPage } from '@cloud/pages/reply'
import { getWords, type PageText } from '@cloud/pages/words'
import { webUrlOf } from '@cloud/store/service-values'
import type { CalendarProvider } from '@shared/cloud/calendar'
import { dayKey } from '@shared/time/day-key'
import { DAY } from '@shared/time/durations'
import type { Context } from 'hono'
import { html } from 'hono/html'
import {
  deleteEvent,
  isCalendarProvider,
  listConnections,
  listStoredEvents,
  PROVIDER_NAMES,
  type StoredEvent,
  setConnection,
  storeEvent,
} from './events'

/**
 * Shared by both routes and by providerUrlOf, so that the link and the page cannot drift apart.
 */
export const CALENDAR_PROVIDER_PATH = '/calendar-provider'

/**
 * The signature covers provider and user together, so a link made for one account does not open
 * another, nor the same account at the other provider.
 */
const signedText = (provider: string, userId: string) => `calendar ${provider} ${userId}`

/**
 * The parameter names provider, user and signature are the ones readVisit looks for.
 * URLSearchParams encodes the values, so they may contain any characters.
 */
export function providerUrlOf({ store, tokens }: ServiceEnv['Variables'], { provider, userId }: Visit): string {
  const signature = tokens.signatureOf(signedText(provider, userId))
  return `${webUrlOf(store)}${CALENDAR_PROVIDER_PATH}?${new URLSearchParams({ provider, user: userId, signature })}`
}

/**
 * Inside the routes it comes from readVisit, so signature and account have been checked by the
 * time a page is rendered from it.
 */
interface Visit {
  provider: CalendarProvider
  userId: string
}

/**
 * These names serve as form fields, as arguments of readForm and as keys of TypedEvent, so a new
 * field has to be added here first. The values are texts as typed; for the two checkboxes an empty
 * text means not ticked.
 */
const EVENT_FIELDS = ['title', 'date', 'from', 'to', 'attendees', 'meetingUrl', 'isAllDay', 'isWeekly'] as const
type TypedEvent = Record<(typeof EVENT_FIELDS)[number], string>

export const calendarProviderPage = openRouter()
  .get(CALENDAR_PROVIDER_PATH, (c) => {
    // One address serves both steps: it asks for consent until there is a valid connection, and
    // from then on shows the calendar.
    const visit = readVisit(c)
    if (!visit) return renderBadVisit(c)
    return isConnected(c, visit) ? renderCalendar(c, visit) : renderConsent(c, visit)
  })

  .post(CALENDAR_PROVIDER_PATH, async (c) => {
    // Checked again for each post. The forms name no address of their own, so they post to the
    // present one, and its query brings the signature along.
    const visit = readVisit(c)
    if (!visit) return renderBadVisit(c)
    const { store } = c.var
    const { t } = getWords(c)
    const { provider, userId } = visit
    // The hidden field event becomes id and is empty for a new event. What remains in typed are
    // the event fields, ready to be shown again if they are refused.
    const { action, mayRead, event: id, ...typed } = await readForm(c, 'action', 'mayRead', 'event', ...EVENT_FIELDS)
    // Nothing is stored here, so refusing leaves a connection made earlier as it was.
    if (action === 'refuse') {
      return renderEnding(c, { title: t('calendarRefusedTitle'), text: t('calendarRefusedText'), isQuiet: true })
    }
    if (action === 'allow') {
      // If the tick for reading was removed, the account is still connected but without that
      // permission, and readCalendars then gives a warning instead of events.
      setConnection(store, userId, { provider, isValid: true, mayRead: mayRead !== '' })
    } else if (!isConnected(c, visit)) {
      // Reached when a form was left open while the connection ended elsewhere. This check has to
      // follow allow, which is sent when there is no connection yet.
      return renderConsent(c, visit)
    } else if (action === 'end') {
      // The row stays, marked as no longer valid, which makes readCalendars report an expired
      // connection. The stored events are not touched, so they are there again after a new
      // consent.
      setConnection(store, userId, { provider, isValid: false, mayRead: true })
      return renderEnding(c, { title: t('calendarEndedTitle'), text: t('calendarEndedText'), isQuiet: true })
    } else if (action === 'delete') {
      deleteEvent(store, userId, id)
    } else {
      // Saving is the case without an action, as the button of the event form has no name. If
      // something is wrong, the page comes back with what was typed and nothing is stored.
      const event = eventOf(typed, t)
      if ('problems' in event) return renderCalendar(c, visit, { id, typed, problems: event.problems })
      storeEvent(store, userId, provider, { ...event, id })
    }
    // With 303 the browser fetches the page anew by GET, so reloading it does not send the form
    // again. The path has no event, so the form is ready for a new one.
    return c.redirect(calendarPath(c), 303)
  })

/**
 * Gives undefined for an unknown provider, a wrong signature or an account that is gone, without
 * telling them apart.
 */
function readVisit(c: Context<ServiceEnv>): Visit | undefined {
  const { provider, user: userId = '', signature = '' } = c.req.query()
  if (!isCalendarProvider(provider)) return undefined
  const isSigned = c.var.tokens.isSignatureOf(signedText(provider, userId), signature)
  // A signature still fits after its account was deleted, so the user is looked up too. That
  // happens only once the signature has been accepted.
  const isKnown = isSigned && c.var.store.get('SELECT 1 FROM users WHERE id = ?', userId) !== undefined
  return isKnown ? { provider, userId } : undefined
}

/**
 * Looks at isValid alone: a connection without the permission to read still opens the calendar
 * page.
 */
function isConnected(c: Context<ServiceEnv>, { provider, userId }: Visit): boolean {
  return listConnections(c.var.store, userId).some((each) => each.provider === provider && each.isValid)
}

/**
 * One answer with status 400 for every reason readVisit may have.
 */
function renderBadVisit(c: Context) {
  const { t } = getWords(c)
  return renderEnding(c, { title: t('calendarBadTitle'), text: t('calendarBadText'), isQuiet: true }, 400)
}

/**
 * The button values allow and refuse are what the post route compares with. Reading is ticked from
 * the start, and a browser leaves out the field when the tick is removed.
 */
function renderConsent(c: Context, { provider }: Visit) {
  const { t } = getWords(c)
  const names = { provider: PROVIDER_NAMES[provider] }
  const title = t('calendarAskTitle', names)
  return renderPage(
    c,
    title,
    html`${intro(title, t('calendarAskLead', names))}
      <form method="post">
        <label class="tick">
          <input type="checkbox" name="mayRead" value="yes" checked />
          <span>${t('calendarAskRead')}</span>
        </label>
        <button class="button main" name="action" value="allow">${t('allow')}</button>
        <button class="button ghost" name="action" value="refuse">${t('cancel')}</button>
      </form>`,
  )
}

/**
 * A form that was not accepted: the id it was for, the texts as typed and a message for each field
 * with a problem.
 */
interface Refused {
  id: string
  typed: TypedEvent
  problems: Partial<TypedEvent>
}

function renderCalendar(c: Context<ServiceEnv>, { provider, userId }: Visit, refused?: Refused) {
  const events = listStoredEvents(c.var.store, userId, provider)
  // The id of a refused form wins over the one in the address. For a refused new event it is an
  // empty text, which ?? lets through, so no event is found and the form stays one for adding.
  const changed = events.find(({ id }) => id === (refused?.id ?? c.req.query('event')))
  // What the user typed comes before what is stored, or a refused form would lose its changes.
  const typed = refused?.typed ?? (changed ? typedOf(changed) : newEvent(c.var.store.now()))
  const { t, locale } = getWords(c)
  const title = t('calendarTitle', { provider: PROVIDER_NAMES[provider] })
  const list: Field[] = [
    { name: 'title', label: t('eventTitle'), type: 'text' },
    { name: 'date', label: t('eventDay'), type: 'date' },
    { name: 'from', label: t('eventFrom'), type: 'time' },
    { name: 'to', label: t('eventTo'), type: 'time' },
    { name: 'attendees', label: t('eventInvited'), type: 'text', hint: t('eventInvitedHint') },
    { name: 'meetingUrl', label: t('eventLink'), type: 'text' },
  ].map((field) => {
    // The names in the list above have to be keys of TypedEvent. The cast hides a wrong one from
    // the compiler, and its field would then stay empty.
    const name = field.name as keyof TypedEvent
    return { ...field, autocomplete: 'off', value: typed[name], problem: refused?.problems[name] } as Field
  })
  // The hidden id decides between changing and adding when the form comes back. Each listed event
  // has a small form of its own for deleting, and its change link adds the event to the present
  // address. A refused form is answered with 422, otherwise the status is 200.
  return renderPage(
    c,
    title,
    html`${intro(title, t('calendarLead'))}
      <form method="post" novalidate>
        <input type="hidden" name="event" value="${changed?.id ?? ''}" />
        ${fields(list, t, { takesFocus: events.length === 0 || changed !== undefined })}
        ${tick('isAllDay', t('eventAllDay'), typed.isAllDay)} ${tick('isWeekly', t('eventWeekly'), typed.isWeekly)}
        <button class="button main">${t(changed ? 'eventSave' : 'eventAdd')}</button>
      </form>
      ${events.map(
        (event) => html`<article class="letter">
          <header class="note"><span>${whenOf(event, t, locale)}</span></header>
          <h2><bdi>${event.title}</bdi></h2>
          ${event.attendees.length > 0 && html`<p class="lead"><bdi>${event.attendees.join(', ')}</bdi></p>`}
          <form class="row" method="post">
            <input type="hidden" name="event" value="${event.id}" />
            <a class="button" href="${calendarPath(c)}&event=${event.id}">${t('eventChange')}</a>
            <button class="button" name="action" value="delete">${t('eventCancel')}</button>
          </form>
        </article>`,
      )}
      <form method="post"><button class="button ghost" name="action" value="end">${t('calendarEnd')}</button></form>`,
    refused ? 422 : 200,
  )
}

/**
 * Takes the text form of a flag: "yes" adds the checked attribute, an empty text adds nothing.
 */
function tick(name: string, label: string, value: string) {
  return html`<label class="tick">
    <input type="checkbox" name="${name}" value="yes" ${value && 'checked'} /><span>${label}</span>
  </label>`
}

function whenOf({ startsAt, endsAt, isAllDay, isWeekly }: StoredEvent, t: PageText, locale: string): string {
  // All-day events start at midnight UTC. In a time zone west of that, formatting them in local
  // time would show the day before.
  const timeZone = isAllDay ? 'UTC' : undefined
  const day = new Date(startsAt).toLocaleDateString(locale, { dateStyle: 'full', timeZone })
  const time = isAllDay
    ? t('whenAllDay')
    : new Intl.DateTimeFormat(locale, { timeStyle: 'short' }).formatRange(startsAt, endsAt)
  // An event that is not weekly leaves false in the list, which the filter removes before joining.
  return [day, time, isWeekly && t('whenWeekly')].filter(Boolean).join(' · ')
}

/** The next full hour. */
function newEvent(now: number): TypedEvent {
  const start = new Date(now)
  // At 14:20 this gives 15:00. At 23:20 it gives 00:00 of the next day, and the date field follows
  // because it is taken from the moved start.
  start.setHours(start.getHours() + 1, 0, 0, 0)
  const end = new Date(start)
  end.setHours(end.getHours() + 1)
  const times = { date: dayKey(start), from: clockText(start), to: clockText(end) }
  return { ...times, title: '', attendees: '', meetingUrl: '', isAllDay: '', isWeekly: '' }
}

/**
 * The way back from eventOf, so that a stored event can be edited in the same form. The day of an
 * all-day event is read in UTC, as it was stored, and its clock fields stay empty.
 */
function typedOf({ title, startsAt, endsAt, isAllDay, isWeekly, attendees, meetingUrl }: StoredEvent): TypedEvent {
  const [start, end] = [new Date(startsAt), new Date(endsAt)]
  return {
    title,
    date: isAllDay ? start.toISOString().slice(0, 'yyyy-mm-dd'.length) : dayKey(start),
    from: isAllDay ? '' : clockText(start),
    to: isAllDay ? '' : clockText(end),
    attendees: attendees.join(', '),
    meetingUrl: meetingUrl ?? '',
    isAllDay: isAllDay ? 'yes' : '',
    isWeekly: isWeekly ? 'yes' : '',
  }
}

/**
 * Turns the typed texts into an event, or into messages for the fields that need correcting. The
 * caller tells the two apart by the key problems.
 */
function eventOf(typed: TypedEvent, t: PageText): Omit<StoredEvent, 'id'> | { problems: Partial<TypedEvent> } {
  const { title, date, from, to, attendees, meetingUrl } = typed
  const isAllDay = typed.isAllDay !== ''
  // Date.parse takes a date alone as midnight UTC, but a date with a time as local time. That is
  // why all-day events lie on UTC days and the others follow the local clock.
  const startsAt = isAllDay ? Date.parse(date) : Date.parse(`${date}T${from}`)
  const sameDayEnd = isAllDay ? startsAt + DAY : Date.parse(`${date}T${to}`)
  // All problems are collected before returning, so the user sees them together. The clock fields
  // count only when the event is not all-day. A link may be left empty, but otherwise must parse
  // and use http or https.
  const problems = {
    ...(!title.trim() && { title: t('eventNoTitle') }),
    ...(Number.isNaN(Date.parse(date)) && { date: t('eventNoDay') }),
    ...(!isAllDay && !from && { from: t('eventNoStart') }),
    ...(!isAllDay && !to && { to: t('eventNoEnd') }),
    ...(meetingUrl && !/^https?:/.test(URL.parse(meetingUrl)?.protocol ?? '') && { meetingUrl: t('eventBadLink') }),
  }
  // The two NaN checks also refuse a time that was filled in but cannot be read, so no event is
  // stored without real times.
  if (Object.keys(problems).length > 0 || Number.isNaN(startsAt) || Number.isNaN(sameDayEnd)) return { problems }
  return {
    title: title.trim(),
    startsAt,
    // From 23:00 to 01:00 ends on the next day.
    endsAt: sameDayEnd > startsAt ? sameDayEnd : new Date(sameDayEnd).setDate(new Date(sameDayEnd).getDate() + 1),
    isAllDay,
    isWeekly: typed.isWeekly !== '',
    attendees: attendees
      .split(',')
      .map((each) => each.trim())
      .filter(Boolean),
    meetingUrl: meetingUrl || null,
  }
}

/**
 * The time text starts with hours, minutes and seconds in local time, for example 09:05:00, and
 * its first five characters are the form a time field expects.
 */
function clockText(date: Date): string {
  return date.toTimeString().slice(0, 'hh:mm'.length)
}

/** Without the event that the present address opens. */
function calendarPath(c: Context): string {
  // Provider, user and signature stay in the query, since readVisit refuses the address without
  // them. Only path and query are returned, without the host.
  const url = new URL(c.req.url)
  url.searchParams.delete('event')
  return url.pathname + url.search
}

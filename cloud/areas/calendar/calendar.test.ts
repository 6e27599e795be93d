import type { ApiKeysReply, NewApiKeyReply } from '@shared/cloud/api-keys'
import type {
  CalendarAuthReply,
  CalendarConnectionsReply,
  CalendarEventsReply,
  CalendarMatchAnswer,
  CalendarMatchDecided,
  CalendarMatchReview,
  CalendarPrepReply,
  NextMeetingPromptReply,
} from '@shared/cloud/calendar'
import type { PeoplePage, RecordingPeople } from '@shared/cloud/people'
import { DAY, HOUR, MINUTE } from '@shared/time/durations'
import { startTestCloud, type TestAccount } from '@test/fixtures/cloud'
import { seedTranscripts, type TranscriptSeed } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'
import { listStoredEvents, setConnection, storeEvent } from './events'

async function calendars() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const call = async <Reply>(method: string, path: string, body?: object, account: TestAccount = mara) =>
    (await cloud.call<Reply>(account, method, path, body)).body
  const pageOf = async (provider = 'google') => {
    const reply = await call<CalendarAuthReply>('GET', `/calendar/auth/${provider}?source=desktop`)
    return 'authUrl' in reply ? reply.authUrl : ''
  }
  const page = await pageOf()
  /** Sends a form of the provider's page, as a browser would. */
  const submit = async (fields: Record<string, string>, address = page) => {
    const reply = await fetch(address, { method: 'POST', body: new URLSearchParams(fields) })
    return { status: reply.status, text: await reply.text() }
  }
  const week = () => call<CalendarEventsReply>('GET', '/calendar/events?windowMinutes=10080')
  return { cloud, mara, jonas, call, pageOf, page, submit, week }
}

/** As the form's fields hold a time of this computer. */
function typedTime(time: number) {
  const at = new Date(time - new Date(time).getTimezoneOffset() * MINUTE).toISOString()
  return { date: at.slice(0, 10), clock: at.slice(11, 16) }
}

function reviewAt(time: number) {
  const { date, clock } = typedTime(time)
  const to = typedTime(time + HOUR).clock
  return { title: 'Review', date, from: clock, to, attendees: 'Ann Berg <ann@example.com>, Bo', isWeekly: 'yes' }
}

test('a calendar is connected on its own page, shows its meetings, and says when its access has ended', async () => {
  const { call, jonas, submit, week, page } = await calendars()
  const start = Math.ceil(Date.now() / HOUR) * HOUR + HOUR
  expect(await week()).toMatchObject({ events: [] })
  expect((await submit(reviewAt(start))).text).toContain('Connect your Google calendar')
  expect((await submit({ action: 'allow', mayRead: 'yes' })).text).toContain('Your Google calendar')
  expect((await submit({ ...reviewAt(start), title: ' ' })).status).toBe(422)
  await submit(reviewAt(start))

  const { events, error } = await week()
  expect(error).toBeUndefined()
  const [review] = events.filter(({ title }) => title === 'Review')
  expect(review).toMatchObject({
    startTime: start,
    endTime: start + HOUR,
    attendees: ['Ann Berg <ann@example.com>', 'Bo'],
    attendeeDetails: [
      { name: 'Ann Berg', email: 'ann@example.com' },
      { name: 'Bo', email: null },
    ],
    seriesId: expect.any(String),
  })
  expect(await call('GET', '/calendar/events?windowMinutes=10080', undefined, jonas)).toMatchObject({ events: [] })

  // Moved by an hour, it stays the same meeting.
  await submit({ ...reviewAt(start + HOUR), event: review?.seriesId ?? '' })
  expect((await week()).events).toContainEqual(expect.objectContaining({ id: review?.id, startTime: start + HOUR }))

  await submit({ action: 'end' })
  expect(await week()).toMatchObject({
    events: [],
    error: 'token_expired',
    message: expect.stringContaining('Google'),
    warnings: [{ provider: 'google', code: 'token_expired' }],
  })
  const { connections } = await call<CalendarConnectionsReply>('GET', '/calendar/connections')
  expect(connections[0]).toMatchObject({ provider: 'google', connected: false, expired: true })

  await call('POST', '/calendar/disconnect/google')
  expect(await week()).toMatchObject({ events: [], warnings: [] })
  expect((await fetch(page.replace(/user=[^&]*/, `user=${jonas.id}`))).status).toBe(400)
})

test('without the permission there are no meetings, but the reason', async () => {
  const { submit, week, call, pageOf } = await calendars()
  await submit({ action: 'allow' })
  await submit({ action: 'allow' }, await pageOf('outlook'))
  expect(await week()).toMatchObject({
    events: [],
    warnings: [
      { provider: 'google', code: 'calendar_permission_missing' },
      { provider: 'outlook', code: 'calendar_access_denied' },
    ],
  })
  expect(await call('GET', '/calendar/calendars')).toMatchObject({ calendars: [] })
})

test('a weekly meeting keeps its hour when the clocks change, and a hidden calendar shows nothing', async () => {
  const { submit, call } = await calendars()
  await submit({ action: 'allow', mayRead: 'yes' })
  const first = new Date(2027, 0, 5, 10).getTime()
  await submit(reviewAt(first))
  // All time zones that change their clocks have done so by then, in one direction or the other.
  const range = `from=${new Date(2027, 5, 28).toISOString()}&to=${new Date(2027, 6, 12).toISOString()}`
  const read = () => call<CalendarEventsReply>('GET', `/calendar/events?${range}`)
  const events = (await read()).events.map(({ id, startTime }) => ({ id, at: new Date(startTime) }))
  expect(events.map(({ at }) => [at.getDay(), at.getHours()])).toEqual([
    [2, 10],
    [2, 10],
  ])
  expect(new Set(events.map(({ id }) => id)).size).toBe(2)

  await call('POST', '/calendar/calendars/visibility', { calendarId: 'google-own', provider: 'google', enabled: false })
  expect((await read()).events).toEqual([])
})

test('the invitation to connect a calendar goes to whoever has recorded a meeting, until they say no', async () => {
  const { cloud, mara, call } = await calendars()
  const ask = (query = '') =>
    call<NextMeetingPromptReply>('GET', `/onboarding/next-meeting-prompt?client=desktop${query}`)
  expect(await ask()).toEqual({ show: false, reason: '' })
  const [meeting] = seedTranscripts(cloud, mara, [{ sourceType: 'meeting' }])
  expect(await ask(`&transcriptId=${meeting?.id}`)).toEqual({ show: true, reason: 'meeting_recorded' })
  expect(await ask('&transcriptId=another')).toMatchObject({ show: false })

  await call('PATCH', '/onboarding/checklist', {
    checklist: { next_meeting_prompt_dismissed: new Date().toISOString() },
  })
  expect(await ask()).toMatchObject({ show: false })
})

test('a brief names the earlier meetings of a series, and what is still open in them', async () => {
  const { cloud, mara, submit, week, call } = await calendars()
  await submit({ action: 'allow', mayRead: 'yes' })
  await submit(reviewAt(Math.ceil(Date.now() / HOUR) * HOUR + HOUR))
  const item = { key: 'k', action: 'Order larch', owner: null, due: null, done: false }
  const createdAt = new Date(Date.now() - 7 * DAY).toISOString()
  seedTranscripts(cloud, mara, [
    { name: 'Review', createdAt, oneLinerSummary: null, actionItems: [item, { ...item, key: 'done', done: true }] },
    { name: 'Review', createdAt, attendeeNames: ['Ben Moor <ben@example.com>'], actionItems: [item] },
    { name: 'Something else', createdAt },
  ])
  const review = (await week()).events.find(({ title }) => title === 'Review')
  const prepare = () => call<CalendarPrepReply>('POST', `/calendar/events/${review?.id}/prep`, {})
  // There is no summary to write it from, so no language model is asked.
  const prep = { brief: null, sources: [{ title: 'Review' }], openItems: [{ action: 'Order larch' }] }
  expect(await prepare()).toMatchObject(prep)

  const withAnn = { name: 'Review', createdAt, oneLinerSummary: null, attendeeNames: ['Ann Berg <ann@example.com>'] }
  const [known] = seedTranscripts(cloud, mara, [{ ...withAnn, actionItems: [{ ...item, action: 'Call Ann' }] }])
  expect(await prepare(), 'not that of others by the same name').toMatchObject({
    sources: [{ transcriptId: known?.id }],
    openItems: [{ action: 'Call Ann' }],
  })
})

/** A calendar with meetings of yesterday, each an hour long, and recordings that ended so many minutes after its ten o'clock. */
async function recordedYesterday(meetings: Record<string, number>, recordings: Record<string, Wanted>) {
  const calendar = await calendars()
  const { cloud, mara, call } = calendar
  const ten = new Date(Date.now() - DAY).setHours(10, 0, 0, 0)
  const store = cloud.service.store
  const put = (title: string, minutes: number, attendees = [`${title} <${title}@guest.example>`, mara.email]) =>
    storeEvent(store, mara.id, 'google', {
      ...{ id: title, title, attendees, isAllDay: false, isWeekly: false, meetingUrl: null },
      ...{ startsAt: ten + minutes * MINUTE, endsAt: ten + minutes * MINUTE + HOUR },
    })
  setConnection(store, mara.id, { provider: 'google', isValid: true, mayRead: true })
  for (const [title, minutes] of Object.entries(meetings)) put(title, minutes)
  const rows = Object.entries(recordings).map(([name, { endsAt, ...seed }]) => {
    const createdAt = new Date(ten + endsAt * MINUTE).toISOString()
    return { name, durationSec: 45 * 60, speakers: [], createdAt, ...seed }
  })
  const seeded = seedTranscripts(cloud, mara, rows)
  const idsOf = (name: string) => seeded.find((each) => each.name === name) ?? { id: '', mediaId: '' }
  const review = async () => {
    const { recordings } = await call<CalendarMatchReview>('GET', '/calendar-matches')
    return recordings.map(({ name, events }) => [name, ...events.map(({ title, state }) => `${title} ${state}`)])
  }
  const decide = (name: string, decision: CalendarMatchAnswer['decision'], eventId?: string) =>
    cloud.call<CalendarMatchDecided>(mara, 'POST', '/calendar-matches/decide', {
      ...{ mediaId: idsOf(name).mediaId, decision },
      ...(eventId && { provider: 'google', eventId }),
    })
  return { ...calendar, put, idsOf, review, decide }
}

type Wanted = { endsAt: number } & Partial<TranscriptSeed>

test('a recording may have been a meeting of its time, unless it is private, imported or known already', async () => {
  const { put, review, call, jonas } = await recordedYesterday(
    { Ann: 0, Bo: 60 },
    {
      'Joined late, talked on': { endsAt: 75 },
      'Begun late, long': { endsAt: 120, durationSec: 90 * 60 },
      'Between the two': { endsAt: 62, durationSec: 4 * 60 },
      'A minute of it': { endsAt: 20, durationSec: 60 },
      'In the evening': { endsAt: 600 },
      'From the calendar': { endsAt: 50, attendeeNames: ['Ann'] },
      'A file': { endsAt: 50, sourceType: 'upload' },
      Private: { endsAt: 50, syncScope: 'private' },
    },
  )
  put('Focus', 0, [])
  put('Room', 0, ['Meeting room'])
  expect(await review()).toEqual([
    ['Begun late, long', 'Ann open', 'Bo open'],
    ['Joined late, talked on', 'Ann open'],
    ['Between the two', 'Ann open', 'Bo open'],
    ['A minute of it', 'Ann open'],
  ])
  expect(await call('POST', '/calendar-matches/run', {}, jonas)).toEqual({ recordings: [] })
})

test('a recording of two meetings in a row has the guests of both, and a meeting in two calendars is asked about once', async () => {
  const { cloud, mara, call, review, decide } = await recordedYesterday(
    { Ann: 0, Bo: 60 },
    { Talk: { endsAt: 120, durationSec: 120 * 60 } },
  )
  const { store } = cloud.service
  setConnection(store, mara.id, { provider: 'outlook', isValid: true, mayRead: true })
  for (const { id: _, ...event } of listStoredEvents(store, mara.id, 'google')) {
    storeEvent(store, mara.id, 'outlook', event)
  }
  const people = async () => (await call<PeoplePage>('GET', '/people?sort=az')).people.map(({ name }) => name)
  await decide('Talk', 'confirm', 'Ann')
  expect(await review()).toEqual([['Talk', 'Ann confirmed', 'Bo open']])
  await decide('Talk', 'confirm', 'Bo')
  expect([await review(), await people()]).toEqual([[['Talk', 'Ann confirmed', 'Bo confirmed']], ['Ann', 'Bo']])
  await decide('Talk', 'reject', 'Ann')
  expect(await people()).toEqual(['Bo'])
})

test('the guests of a confirmed meeting are people of the recording, until the answer is withdrawn', async () => {
  const { cloud, mara, jonas, call, put, idsOf, review, decide } = await recordedYesterday(
    { Ann: 0, Bo: 0 },
    { Talk: { endsAt: 50 } },
  )
  const people = async () => (await call<PeoplePage>('GET', '/people')).people.map(({ name, email }) => [name, email])
  const invited = () => call<RecordingPeople>('GET', `/people/in-recording/${idsOf('Talk').id}`)
  expect((await decide('Talk', 'confirm')).status).toBe(404)
  const { body } = await decide('Talk', 'reject', 'Bo')
  const states = [
    { provider: 'google', eventId: 'Ann', state: 'open' },
    { provider: 'google', eventId: 'Bo', state: 'rejected' },
  ]
  expect(body).toEqual({ mediaId: idsOf('Talk').mediaId, decision: 'reject', states })
  expect(await people()).toEqual([])

  // Of two answers the later one counts.
  await decide('Talk', 'confirm', 'Bo')
  await decide('Talk', 'confirm', 'Ann')
  expect(await review()).toEqual([['Talk', 'Ann confirmed', 'Bo open']])
  expect(await people()).toEqual([['Ann', 'ann@guest.example']])
  expect(await invited()).toMatchObject({ people: [{ name: 'Ann' }, { email: mara.email }] })

  // What was said holds, whatever becomes of the meeting and its calendar.
  put('Ann', 600, [])
  expect(await review()).toEqual([['Talk', 'Ann confirmed', 'Bo open']])
  await call('POST', '/calendar/disconnect/google')
  expect(await review()).toEqual([['Talk', 'Ann confirmed']])
  cloud.advanceClock(60 * DAY)
  expect(await review()).toEqual([['Talk', 'Ann confirmed']])
  const answer = { mediaId: idsOf('Talk').mediaId, decision: 'reset' }
  expect((await cloud.call(jonas, 'POST', '/calendar-matches/decide', answer)).status).toBe(404)

  expect((await decide('Talk', 'reset')).body).toMatchObject({ decision: 'reset', states: [] })
  expect([await people(), (await invited()).people, await review()]).toEqual([[], [], []])
})

test('a key reads recordings for other programs and AI apps, changes nothing, and ends at once', async () => {
  const { cloud, mara, call } = await calendars()
  const [talk, hidden, trashed] = seedTranscripts(cloud, mara, [
    { name: 'Harbour bridge' },
    { name: 'Harbour salaries', syncScope: 'private' },
    { name: 'Harbour salaries, again' },
  ])
  await call('DELETE', `/sessions/${trashed?.sessionId}`)
  const { key, plainKey } = await call<NewApiKeyReply>('POST', '/api-keys', { name: ' Notes ' })
  expect(key.name).toBe('Notes')
  const headers = { Authorization: `Bearer ${plainKey}`, 'Content-Type': 'application/json' }
  const statusOf = async (method: string, path: string) =>
    (await fetch(`${cloud.url}/api/v1/protected${path}`, { method, headers })).status
  expect(await statusOf('GET', `/transcripts/${talk?.id}`)).toBe(200)
  expect(await statusOf('DELETE', `/transcripts/${talk?.id}`)).toBe(403)
  expect(await statusOf('GET', '/api-keys')).toBe(403)

  const ask = async (method: string, params: object) => {
    const body = JSON.stringify({ jsonrpc: '2.0', id: 1, method, params })
    const reply = await fetch(`${cloud.url}/mcp`, { method: 'POST', headers, body })
    return { status: reply.status, text: await reply.text() }
  }
  expect((await ask('initialize', { protocolVersion: '2025-03-26' })).text).toContain('"protocolVersion":"2025-03-26"')
  expect((await ask('tools/list', {})).text).toContain('read_recording')
  const read = await ask('tools/call', { name: 'read_recording', arguments: { id: talk?.id } })
  expect(read.text).toContain('Shall we move the launch?')
  for (const id of ['x', hidden?.id, trashed?.id]) {
    expect((await ask('tools/call', { name: 'read_recording', arguments: { id } })).text).toContain('"isError":true')
  }
  for (const [name, args] of Object.entries({
    list_recordings: { limit: 1 },
    search_recordings: { query: 'harbour' },
  })) {
    const { text } = await ask('tools/call', { name, arguments: args })
    expect([name, text.includes('Harbour bridge'), text.includes('salaries')]).toEqual([name, true, false])
  }

  expect((await call<ApiKeysReply>('GET', '/api-keys')).keys).toMatchObject([{ lastUsedAt: expect.any(String) }])
  await call('DELETE', `/api-keys/${key.id}`)
  expect([await statusOf('GET', '/transcripts'), (await ask('ping', {})).status]).toEqual([401, 401])
})

import { calendar } from '@bridge/namespaces/calendar'
import { queryClient } from '@renderer/lib/query-client'
import type { CalendarRecordEvent } from '@shared/calendar/auto-record'
import { HOUR, MINUTE, SECOND } from '@shared/time/durations'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, onTestFinished, test, vi } from 'vitest'
import { pickInProgressCalendarEvent, resolveMeetingBarNow, takePendingBarStart } from './meeting-bar'

const NOW = Date.now()

const event = (id: string, fields: Partial<CalendarRecordEvent> = {}): CalendarRecordEvent => ({
  id,
  title: id,
  startTime: NOW - 5 * MINUTE,
  endTime: NOW + 25 * MINUTE,
  attendees: ['Jonas'],
  seriesId: null,
  ...fields,
})

test.each<[string, CalendarRecordEvent[], string | undefined]>([
  [
    'one with a link, although another began nearer to now',
    [event('a', { startTime: NOW }), event('b', { meetingUrl: 'https://meet.test/x' })],
    'b',
  ],
  ['the nearest start', [event('a'), event('b', { startTime: NOW + MINUTE })], 'b'],
  ['nothing for time to focus', [event('a', { attendees: [] })], undefined],
  ['nothing for a whole day', [event('a', { endTime: NOW + 23 * HOUR })], undefined],
  ['nothing for one that is over', [event('a', { endTime: NOW })], undefined],
])('the call belongs to %s', (_, events, id) => {
  expect(pickInProgressCalendarEvent(events, NOW)?.id).toBe(id)
})

test('the bar names the event and where its series is filed, and its button gets the event once', async () => {
  const cloud = fakeCloud()
  await storeSession()
  onTestFinished(() => queryClient.clear())
  // On a busy machine the answers may take longer than the bar waits.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const bridge = { id: 'bridge', name: 'Harbour bridge', color: 'sky', archived_at: null, deleted_at: null }
  const rule = { kind: 'calendar_series', value: 'weekly', projectId: 'bridge' }
  cloud.answer('GET /calendar/events', json({ events: [event('review', { seriesId: 'weekly' })] }))
  cloud.answer('GET /collection-rules', json({ rules: [rule] }))
  cloud.answer('GET /projects', json({ projects: [bridge] }))

  expect(await resolveMeetingBarNow(queryClient, NOW)).toEqual({
    eventTitle: 'review',
    collection: { name: 'Harbour bridge', color: expect.stringMatching(/^#/) },
    recordLabel: 'Record on Cloud',
  })
  expect([takePendingBarStart(NOW)?.id, takePendingBarStart(NOW)]).toEqual(['review', null])

  queryClient.clear()
  cloud.answer('GET /projects', json({ projects: [{ ...bridge, archived_at: '2026-01-01' }] }))
  expect(await resolveMeetingBarNow(queryClient, NOW)).toMatchObject({ eventTitle: 'review', collection: null })

  queryClient.clear()
  const endless = new Promise<Response>(() => {})
  const isAsked = new Promise<void>((resolve) =>
    cloud.answer('GET /collection-rules', () => {
      resolve()
      return endless
    }),
  )
  const resolving = resolveMeetingBarNow(queryClient, NOW)
  await isAsked
  vi.advanceTimersByTime(2 * SECOND)
  expect(await resolving).toMatchObject({ eventTitle: 'review', collection: null })
})

test('without the cloud, the bar has the event from this computer', async () => {
  fakeCloud()
  await storeSession()
  const cached = { ...event('kept'), provider: 'google', externalId: 'x' }
  fakeDesktop.handle(calendar.getEvents, () => [cached])
  expect(await resolveMeetingBarNow(queryClient, NOW)).toMatchObject({ eventTitle: 'kept', collection: null })
})

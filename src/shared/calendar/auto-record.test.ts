import { expect, test } from 'vitest'
import { DAY, HOUR, MINUTE, SECOND } from '../time/durations'
import {
  AUTO_RECORD_COUNTDOWN_MS,
  AUTO_RECORD_LATE_MS,
  asRecordEvent,
  type CalendarRecordEvent,
  parseRules,
  pickDueAutoRecord,
  pruneRules,
  recordStartAt,
  secondsLeft,
  setEventRule,
  setSeriesRule,
} from './auto-record'

const NOW = 1_800_000_000_000
const NO_RULES = parseRules(null)
const RULES = setEventRule(NO_RULES, 'a', NOW + HOUR, true)

function event(
  startsIn: number,
  { id = 'a', lasts = HOUR, seriesId = null as string | null } = {},
): CalendarRecordEvent {
  const startTime = NOW + startsIn
  return { id, title: id, startTime, endTime: startTime + lasts, attendees: [], seriesId }
}

test.each([
  { name: 'one that begins after the countdown', due: event(AUTO_RECORD_COUNTDOWN_MS), isDue: true },
  { name: 'one that begins a second later', due: event(AUTO_RECORD_COUNTDOWN_MS + SECOND), isDue: false },
  { name: 'one that began as late as can be', due: event(-AUTO_RECORD_LATE_MS), isDue: true },
  { name: 'one that began earlier', due: event(-AUTO_RECORD_LATE_MS - 1), isDue: false },
  { name: 'one that has ended', due: event(-MINUTE, { lasts: MINUTE - 1 }), isDue: false },
  { name: 'a whole day', due: event(5 * SECOND, { lasts: DAY - 5 * SECOND }), isDue: false },
  { name: 'one without a rule', due: event(0, { id: 'b' }), isDue: false },
  { name: 'one of a series', due: event(0, { id: 'b', seriesId: 's' }), isDue: true },
])('$name: due $isDue', ({ due, isDue }) => {
  const rules = setSeriesRule(RULES, 's', true)
  expect(pickDueAutoRecord([due], rules, NOW, new Set())).toEqual(isDue ? due : null)
  expect(pickDueAutoRecord([due], rules, NOW, new Set([due.id]))).toBeNull()
})

test('the earlier of two comes first, and the countdown is never cut short', () => {
  const [later, earlier] = [event(8 * SECOND, { id: 'b' }), event(2 * SECOND)]
  expect(pickDueAutoRecord([later, earlier], setEventRule(RULES, 'b', 0, true), NOW, new Set())).toEqual(earlier)
  expect([3 * SECOND, -MINUTE, MINUTE].map((startsIn) => recordStartAt(NOW + startsIn, NOW) - NOW)).toEqual([
    AUTO_RECORD_COUNTDOWN_MS,
    AUTO_RECORD_COUNTDOWN_MS,
    MINUTE,
  ])
  expect([9100, 1, -5].map((left) => secondsLeft(NOW + left, NOW))).toEqual([10, 1, 0])
})

test('damaged rules keep what is sound, and old switches are forgotten', () => {
  expect(parseRules('not json')).toEqual({ events: {}, series: [] })
  const rules = parseRules(JSON.stringify({ events: { old: NOW - 25 * HOUR, a: NOW, b: 'x' }, series: ['s', 7, ''] }))
  expect(pruneRules(rules, NOW)).toEqual({ events: { a: NOW }, series: ['s'] })
  expect(setSeriesRule(setEventRule(RULES, 'a', 0, false), 's', false)).toEqual(NO_RULES)
})

test('events of the cloud and of this computer read alike', () => {
  const base = { id: 'a', title: 'Review', startTime: 1, endTime: 2 }
  const guests = [{ name: 'Ada', email: 'ada@x.org' }, { email: 'ben@x.org' }, {}]
  expect(asRecordEvent({ ...base, attendees: guests, seriesId: 's', meetingUrl: '' })).toEqual({
    ...base,
    attendees: ['Ada', 'ben@x.org'],
    seriesId: 's',
  })
  expect(asRecordEvent({ ...base, attendees: '["ada@x.org"]' })).toMatchObject({
    attendees: ['ada@x.org'],
    seriesId: null,
  })
  expect([asRecordEvent({ ...base, id: 7 }), asRecordEvent(null)]).toEqual([null, null])
})

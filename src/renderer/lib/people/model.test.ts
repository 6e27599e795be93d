import { dayLabel } from '@renderer/lib/dates'
import type { PersonContact, PersonDetail, PersonSummary } from '@shared/cloud/people'
import { isShortFormOf, turnedRound } from '@shared/speakers/person-names'
import { foldWords } from '@shared/text/fold'
import { describe, expect, test } from 'vitest'
import {
  allMergeSuggestions,
  inviteNameOptions,
  matchesQuery,
  meetingOptions,
  nameInitials,
  tidyFix,
  undoOf,
} from './model'

const person = (name: string, changes: Partial<PersonSummary> = {}) =>
  ({ key: foldWords(name), name, aliases: [], email: null, company: null, ...changes }) as unknown as PersonSummary

test.each([
  ['Jean-Luc  P.', 'jean luc p'],
  ['José', 'jose'],
  ['田中 太郎', '田中 太郎'],
  ['ガ', 'ガ'],
  ['Иван', 'иван'],
  ["O'Neil", 'oneil'],
  ['..', ''],
])('the folded words of %s are "%s"', (name, folded) => {
  expect(foldWords(name)).toBe(folded)
})

test.each([
  ['Priya N.', 'Priya Nair', true],
  ['Priya N', 'Priya van Nair', true],
  ['Priya B.', 'Priya Nair', false],
  ['Priya N.', 'Priya N.', false],
  ['Priya A. N.', 'Priya Nair', false],
  ['Priya', 'Priya Nair', false],
])('%s is short for %s: %s', (short, full, isShort) => {
  expect(isShortFormOf(short, full)).toBe(isShort)
})

test('only a name with one comma is turned round', () => {
  expect(['Nair, Priya', 'Priya Nair', 'Nair, Priya, Dr', 'Nair,'].map(turnedRound)).toEqual([
    'Priya Nair',
    null,
    null,
    null,
  ])
})

test('a search finds names in any script, addresses and companies', () => {
  const tanaka = person('田中 太郎', {
    email: 'Tanaka@port.example',
    company: { key: 'port.example', name: 'Port office' },
  })
  const found = ['', '  ', '太郎', 'NAKA@', 'port off', '..', 'Иван'].map((typed) => matchesQuery(tanaka, typed))
  expect(found).toEqual([true, true, true, true, true, true, false])
  // Many keyboards have no such letter.
  expect(['yildiz', 'Yıldız', 'YILDIZ'].map((typed) => matchesQuery(person('Ayşe Yıldız'), typed))).toEqual([
    true,
    true,
    true,
  ])
})

test('the suggestions of the service come before those of the names, without refused pairs', () => {
  const open = { ...person('Priya Nair'), notSame: ['priya k'], mergeSuggestions: [] } as unknown as PersonDetail
  const fromService = {
    from: { key: 'priya n', name: 'Priya N.' },
    into: { key: open.key, name: open.name },
    sharedMeetings: 4,
  }
  const listed = ['Priya Nair', 'Priya N.', 'Bo Lind', 'Priya K.'].map((name) => person(name))
  expect(allMergeSuggestions({ ...open, mergeSuggestions: [fromService] }, listed)).toEqual([fromService])
  expect(allMergeSuggestions(open, listed)).toEqual([{ ...fromService, sharedMeetings: 0 }])
})

test('Undo confirms the address again that a decision has replaced or removed', () => {
  const before: PersonContact = { email: 'old@x', state: 'confirmed', source: 'you', meetings: 1, candidates: [] }
  const old = { email: 'old@x', decision: 'confirm' }
  expect(undoOf('new@x', 'confirm', before)).toEqual(old)
  expect(undoOf('old@x', 'reject', before)).toEqual(old)
  expect(undoOf('new@x', 'reject', before)).toEqual({ email: 'new@x', decision: 'forget' })
  expect(undoOf('new@x', 'confirm', { ...before, state: 'invited' })).toEqual({ email: 'new@x', decision: 'forget' })
})

test.each([
  ['Priya van Nair', 'PN'],
  ['aiko', 'AI'],
  ['Bo Lind <bo@x.example>', 'BL'],
  ['𝒜lice', '𝒜L'],
  [' ', '?'],
])('the initials of "%s" are %s', (name, initials) => {
  expect(nameInitials(name)).toBe(initials)
})

test('a day is called today, by its weekday, or by its date', () => {
  const now = new Date(2026, 9, 14, 9)
  const labels = [0, 1, 6, 7, 400, -1].map((age) => dayLabel(new Date(2026, 9, 14 - age, 23), 'en-GB', now))
  expect(labels).toEqual(['Today', 'Yesterday', 'Thu', '7 Oct', '9 Sept 2025', '15 Oct'])
  expect([dayLabel(null, 'en'), dayLabel('soon', 'en')]).toEqual(['', ''])
})

describe('names for a speaker', () => {
  const people = [
    { name: 'Ann Berg', email: 'ann@x.example' },
    { name: null, email: 'bo@x.example' },
    { name: 'Board room', email: 'room@x.example' },
    { name: 'Cy Berg', email: 'cy@x.example' },
    { name: 'ann berg', email: 'ann2@x.example' },
  ]

  test('the people of the meeting narrow down to what is typed', () => {
    const names = (typed: string, current: string | null = null) =>
      meetingOptions(people.slice(0, 4), typed, current).map(({ name }) => name)
    expect(names('')).toEqual(['Ann Berg', 'Cy Berg'])
    expect(names('be')).toEqual(['Ann Berg', 'Cy Berg'])
    expect(names('cy b')).toEqual(['Cy Berg'])
    expect(names('Ann Berg', 'ann berg')).toEqual(['Cy Berg'])
  })

  test('an unnamed speaker is offered each invited name once, and none that is taken', () => {
    expect(inviteNameOptions(people, []).map(({ name }) => name)).toEqual(['Ann Berg', 'Cy Berg'])
    expect(inviteNameOptions(people, ['ANN BERG ']).map(({ name }) => name)).toEqual(['Cy Berg'])
  })
})

test('every suggestion has one fix', () => {
  const [a, b] = [person('Nair, Priya'), person('Priya Nair')]
  expect(tidyFix({ kind: 'variant', person: a, other: b })).toEqual({
    kind: 'merge',
    into: { key: b.key, name: b.name },
  })
  expect(tidyFix({ kind: 'turn_round', person: a, suggestedName: 'Priya Nair' })).toEqual({
    kind: 'rename',
    name: 'Priya Nair',
  })
  expect(tidyFix({ kind: 'not_person', person: a })).toEqual({ kind: 'visibility', notPerson: true })
  expect(tidyFix({ kind: 'you', person: a })).toEqual({ kind: 'visibility', notPerson: false })
})

import { expect, test } from 'vitest'
import { formatAttendeeDisplay, isRoomAttendee } from './attendees'

test.each([
  ['CC : c_188@resource.calendar.google.com', true],
  ['Harbour Room', true],
  ['Harbour Room <north@example.com>', true],
  ['to:boardroom@example.com', true],
  ['north-room@example.com', true],
  ['Anna Broom', false],
  ['anna@meeting.room', false],
  ['cc:', false],
  ['', false],
])('%j is a room: %s', (attendee, isRoom) => {
  expect(isRoomAttendee(attendee)).toBe(isRoom)
})

test.each([
  [' CC : Ana Silva', { primary: 'Ana Silva' }],
  ['Tom Toller', { primary: 'Tom Toller' }],
  ['Ann Berg <ann@example.com>', { primary: 'Ann Berg' }],
  ['TO: ana.SILVA2@example.com', { primary: 'Ana Silva', secondary: 'ana.SILVA2@example.com' }],
  ['123@example.com', { primary: '123@example.com' }],
  ['to:', { primary: '' }],
])('the attendee "%s"', (attendee, display) => {
  expect(formatAttendeeDisplay(attendee)).toEqual(display)
})

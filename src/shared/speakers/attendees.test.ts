import { expect, test } from 'vitest'
import { isRoomAttendee } from './attendees'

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

/** The notes of this window's meeting. They change at every key, so they lie outside the store and redraw nothing. */

import { useMeetingStore } from './meeting-store'

let notes = ''

export function getMeetingNotes(): string {
  return notes
}

export function setMeetingNotes(markdown: string): void {
  notes = markdown
}

useMeetingStore.subscribe((meeting, previous) => {
  if (meeting.meetingSessionId !== previous.meetingSessionId) notes = ''
})

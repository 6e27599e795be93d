/** The notes of this window's meeting. They change at every key, so they lie outside the store and redraw nothing. */

import { useMeetingStore } from './meeting-store'

let readNotes = () => ''

export function getMeetingNotes(): string {
  return readNotes()
}

/** Takes a function where writing the Markdown at every key would cost too much. */
export function setMeetingNotes(markdown: string | (() => string)): void {
  readNotes = typeof markdown === 'string' ? () => markdown : markdown
}

useMeetingStore.subscribe((meeting, previous) => {
  if (meeting.meetingSessionId !== previous.meetingSessionId) setMeetingNotes('')
})

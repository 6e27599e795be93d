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

const comingPictures = new Set<Promise<void>>()

/** The promise resolves once the picture is in the notes, and never rejects. */
export function addComingPicture(insertion: Promise<void>): void {
  comingPictures.add(insertion)
  void insertion.then(() => comingPictures.delete(insertion))
}

/** A picture that was pasted just before Stop belongs to the recording. */
export async function awaitPictures(): Promise<void> {
  await Promise.all(comingPictures)
}

useMeetingStore.subscribe((meeting, previous) => {
  if (meeting.meetingSessionId !== previous.meetingSessionId) setMeetingNotes('')
})

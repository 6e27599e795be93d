/** The notes of this window's meeting. They change at every key, so they lie outside the store and redraw nothing. */

import { desktop, logFailure } from '@renderer/lib/desktop'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { endEarlyNotes, readEarlyNotes } from './early-notes'
import { isLiveMeetingStatus } from './meeting-state'
import { isMeetingLive, useMeetingStore } from './meeting-store'

let readNotes = () => ''

/** Also before their editor is there. */
export function getMeetingNotes(): string {
  return isMeetingLive() ? withTypedLines(readNotes(), readEarlyNotes()) : readNotes()
}

/** The notes that their editor has, or begins with. */
export function getEditedNotes(): string {
  return readNotes()
}

/** The headings that a template has put in are not worth keeping by themselves. */
export function hasTypedNotes(): boolean {
  const notes = getMeetingNotes().trim()
  return notes !== '' && notes !== useMeetingStore.getState().lastInjectedScaffold?.trim()
}

/** Takes a function where writing the Markdown at every key would cost too much. */
export function setMeetingNotes(markdown: string | (() => string)): void {
  readNotes = typeof markdown === 'string' ? () => markdown : markdown
}

/** At their end, while no editor has them. It would also have saved them on this computer. */
export function addToClosedNotes(markdown: string): void {
  const { meetingSessionId } = useMeetingStore.getState()
  if (!meetingSessionId || !markdown) return
  setMeetingNotes(`${readNotes()}\n\n${markdown}`.trim())
  const notStored = logFailure('[Meeting] An addition to the notes is not stored yet:')
  desktop.notes.save(meetingSessionId, getMeetingNotes()).catch(notStored)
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
  const hasEnded = isLiveMeetingStatus(previous.status) && !isLiveMeetingStatus(meeting.status)
  // It may end before there was an editor.
  const early = hasEnded ? endEarlyNotes() : ''
  if (meeting.meetingSessionId !== previous.meetingSessionId) setMeetingNotes('')
  else if (early) setMeetingNotes(withTypedLines(readNotes(), early))
})

// Else the next person's meeting would begin with them.
onSignOutCleanup(() => {
  if (!isMeetingLive()) endEarlyNotes()
})

/** Each typed line stays one of its own, for which Markdown needs an empty line between them. */
export function withTypedLines(notes: string, typed: string): string {
  const lines = typed.trim().replace(/\n+/g, '\n\n')
  return notes && lines ? `${notes}\n\n${lines}` : notes || lines
}

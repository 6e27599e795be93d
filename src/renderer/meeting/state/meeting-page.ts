/** While the meeting's page is on screen it tells of a save's outcome itself, and the frame stays quiet. */

import type { Unsubscribe } from '@shared/events'
import { create } from 'zustand'

/** How many pages show a meeting. */
export const useMeetingPageCount = create<number>(() => 0)

/** The meetings stopped here whose saves the page still reports, also once it shows the next meeting. */
export const followedSaveSessionIds = new Set<string>()

export function isMeetingPageMounted(): boolean {
  return useMeetingPageCount.getState() > 0
}

let idOnNotesPage: string | null = null

/** The notes page shows a meeting that has ended on it again, when the person comes back from its transcript. */
export function keepForNotesPage(meetingSessionId: string | null): void {
  idOnNotesPage = meetingSessionId
}

export function isKeptForNotesPage(meetingSessionId: string | null): boolean {
  return meetingSessionId !== null && meetingSessionId === idOnNotesPage
}

export function registerMeetingPage(): Unsubscribe {
  useMeetingPageCount.setState((count) => count + 1)
  return () => useMeetingPageCount.setState((count) => count - 1)
}

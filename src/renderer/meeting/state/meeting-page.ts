/** While the meeting's page is on screen it tells of a save's outcome itself, and the frame stays quiet. */

import type { Unsubscribe } from '@shared/events'

let mountCount = 0

/** The meetings stopped here whose saves the page still reports, also once it shows the next meeting. */
export const followedSaveSessionIds = new Set<string>()

export function isMeetingPageMounted(): boolean {
  return mountCount > 0
}

export function registerMeetingPage(): Unsubscribe {
  mountCount++
  return () => {
    mountCount--
  }
}

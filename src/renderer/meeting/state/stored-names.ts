/** The names that the person gave during a meeting, kept in local storage until the meeting leaves the store. */

import { desktop, logFailure } from '@renderer/lib/desktop'
import { localStore } from '@renderer/lib/local-store'
import type { MeetingState } from './meeting-state'

const KEY_PREFIXES = { speakerNames: 'meeting-speaker-names:', speakerOverrides: 'meeting-speaker-overrides:' }
const FIELDS = ['speakerNames', 'speakerOverrides'] as const

/** A crash or a quit in mid-meeting leaves them behind, also for the next person. Another window may be recording now. */
export async function forgetStrayNames(): Promise<void> {
  const main = await desktop.recording.getState().catch(logFailure('[Meeting] names of earlier meetings stay:'))
  if (main?.kind !== 'none') return
  for (const prefix of Object.values(KEY_PREFIXES)) localStore.removeAll(prefix)
}

/** A listener of the meeting store. */
export function storeChangedNames(state: MeetingState, previous: MeetingState): void {
  const { meetingSessionId } = previous
  if (!meetingSessionId) return

  for (const field of FIELDS) {
    const key = KEY_PREFIXES[field] + meetingSessionId
    if (state.meetingSessionId !== meetingSessionId) localStore.remove(key)
    else if (state[field] !== previous[field] && !localStore.writeJson(key, state[field])) {
      console.warn(`[meeting-store] ${field} localStorage write failed:`, key)
    }
  }
}

import { isValidMaxSpeakers } from '@renderer/lib/live/cloud/turns/max-speakers'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey, onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'
import type { MeetingSource } from './meeting-state'

interface MeetingStartState {
  source: MeetingSource
  /** The start screen shows in place of a meeting that has stopped. */
  isNextMeetingWanted: boolean
  /** The entry of the history on which the start screen was left. Only Back to it keeps what its way in implied. */
  leftAt: string | null
  /** The captions window opens as soon as the recording runs. */
  withCaptions: boolean
  /** How many people will speak. Null leaves it to the calendar. */
  expectedSpeakers: number | null
  /** For this start screen only, when the way in implies the sources. */
  setSource(source: MeetingSource): void
  /** The person's own pick, which is remembered. */
  pickSource(source: MeetingSource): void
  restoreSource(): void
  pickExpectedSpeakers(count: number | null): void
}

const storageKey = () => namespacedCacheKey('start-source', 'meeting')
const speakersKey = () => namespacedCacheKey('meeting-speakers', 'expected')

function loadStartSource(): MeetingSource {
  return localStore.read(storageKey()) === 'microphone' ? 'microphone' : 'both'
}

function saveStartSource(source: MeetingSource): void {
  localStore.write(storageKey(), source)
}

function loadExpectedSpeakers(): number | null {
  const count = Number(localStore.read(speakersKey()))
  return isValidMaxSpeakers(count) ? count : null
}

/** The sources that this window's start screen opens with. Those of a running meeting are in its own store. */
export const useMeetingStartStore = create<MeetingStartState>((set) => ({
  source: 'both',
  isNextMeetingWanted: false,
  leftAt: null,
  withCaptions: false,
  expectedSpeakers: null,
  setSource: (source) => set({ source }),
  pickSource(source) {
    set({ source })
    saveStartSource(source)
  },
  restoreSource: () =>
    set({ source: loadStartSource(), expectedSpeakers: loadExpectedSpeakers(), withCaptions: false }),
  pickExpectedSpeakers(expectedSpeakers) {
    set({ expectedSpeakers })
    if (expectedSpeakers === null) localStore.remove(speakersKey())
    else localStore.write(speakersKey(), `${expectedSpeakers}`)
  },
}))

onSignOutCleanup(() => useMeetingStartStore.setState(useMeetingStartStore.getInitialState()))

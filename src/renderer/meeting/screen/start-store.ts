import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey, onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { MeetingScreenAutoSource } from '@shared/recordings/meeting-screen-source'
import { create } from 'zustand'

export type StartPick = 'picked' | 'without-video' | 'cancel'

interface MeetingScreenStartState {
  /** The next meeting also records the screen. */
  enabled: boolean
  /** What it records when the person has picked nothing. */
  auto: MeetingScreenAutoSource | null
  /** The start screen opens its picker. */
  isPickerRequested: boolean
  /** A start waits until the person has said which screen or window. */
  startPickOpen: boolean
  /** Remembered for the next start screen. */
  setEnabled(enabled: boolean): void
  restoreEnabled(): void
  setAuto(auto: MeetingScreenAutoSource | null): void
  requestPicker(): void
  answerPickerRequest(): void
  askBeforeStart(): Promise<StartPick>
  answerStartPick(answer: StartPick): void
}

const storageKey = () => namespacedCacheKey('start-screen', 'meeting')

let resolvePick: ((answer: StartPick) => void) | null = null

export const useMeetingScreenStore = create<MeetingScreenStartState>((set) => ({
  enabled: false,
  auto: null,
  isPickerRequested: false,
  startPickOpen: false,
  setEnabled(enabled) {
    set({ enabled })
    localStore.write(storageKey(), `${enabled}`)
  },
  restoreEnabled: () => set({ enabled: localStore.read(storageKey()) === 'true' }),
  setAuto: (auto) => set({ auto }),
  requestPicker: () => set({ isPickerRequested: true }),
  answerPickerRequest: () => set({ isPickerRequested: false }),
  askBeforeStart() {
    set({ startPickOpen: true })
    return new Promise((resolve) => {
      resolvePick = resolve
    })
  },
  answerStartPick(answer) {
    set({ startPickOpen: false })
    resolvePick?.(answer)
    resolvePick = null
  },
}))

onSignOutCleanup(() => useMeetingScreenStore.setState(useMeetingScreenStore.getInitialState()))

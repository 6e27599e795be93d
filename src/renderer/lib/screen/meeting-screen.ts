import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

interface MeetingScreenState {
  /** The next meeting also records the screen. */
  enabled: boolean
  /** The start screen is to ask which screen or window. */
  isPickerRequested: boolean
  setEnabled(enabled: boolean): void
  requestPicker(): void
}

export const useMeetingScreenStore = create<MeetingScreenState>((set) => ({
  enabled: false,
  isPickerRequested: false,
  setEnabled: (enabled) => set({ enabled }),
  requestPicker: () => set({ isPickerRequested: true }),
}))

onSignOutCleanup(() => useMeetingScreenStore.setState(useMeetingScreenStore.getInitialState()))

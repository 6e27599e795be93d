import { create } from 'zustand'

export type GlobalRecordingMode = 'none' | 'live' | 'meeting' | 'screen'
export type ScreenRecordingPhase = 'idle' | 'recording' | 'paused' | 'processing'

interface ScreenRecordingState {
  /** Which capture this window runs. */
  globalRecordingMode: GlobalRecordingMode
  phase: ScreenRecordingPhase
  /** The screen or window that the person picked. */
  selectedSource: { id: string; name: string } | null
}

export const useScreenRecordingStore = create<ScreenRecordingState>(() => ({
  globalRecordingMode: 'none',
  phase: 'idle',
  selectedSource: null,
}))

/** A screen recording that is under way has a tab of its own; a new one starts as a meeting with the screen on. */
export function screenShortcutTarget(mode: GlobalRecordingMode, phase: ScreenRecordingPhase) {
  return mode === 'screen' || phase !== 'idle' ? 'screen-tab' : 'meeting-start'
}

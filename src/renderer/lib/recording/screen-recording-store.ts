import { desktop, logFailure } from '@renderer/lib/desktop'
import { create } from 'zustand'

export type GlobalRecordingMode = 'none' | 'live' | 'meeting' | 'screen'
export type ScreenRecordingPhase = 'idle' | 'recording' | 'paused' | 'processing'

interface ScreenRecordingState {
  /** Which capture this window runs. */
  globalRecordingMode: GlobalRecordingMode
  phase: ScreenRecordingPhase
  /** The screen or window that the person picked. */
  selectedSource: { id: string; name: string } | null
  /** Also tells the main process, when the mode changes. */
  setGlobalRecordingMode(mode: GlobalRecordingMode): void
}

export const useScreenRecordingStore = create<ScreenRecordingState>((set, get) => ({
  globalRecordingMode: 'none',
  phase: 'idle',
  selectedSource: null,
  setGlobalRecordingMode(globalRecordingMode) {
    if (globalRecordingMode === get().globalRecordingMode) return
    set({ globalRecordingMode })
    pushGlobalModeToMain(globalRecordingMode).catch(logFailure('[Recording] could not announce the mode:'))
  },
}))

async function pushGlobalModeToMain(kind: GlobalRecordingMode): Promise<void> {
  if (kind !== 'none') {
    await desktop.recording.setState({ kind, startedAt: Date.now(), paused: false })
    return
  }
  // The end of this window's recording must not clear the state of the next one, here or in another window.
  const { isOwner } = await desktop.recording.getState()
  const isIdle = useScreenRecordingStore.getState().globalRecordingMode === 'none'
  if (isOwner && isIdle) await desktop.recording.setState({ kind })
}

/** A screen recording that is under way has a tab of its own; a new one starts as a meeting with the screen on. */
export function screenShortcutTarget(mode: GlobalRecordingMode, phase: ScreenRecordingPhase) {
  return mode === 'screen' || phase !== 'idle' ? 'screen-tab' : 'meeting-start'
}

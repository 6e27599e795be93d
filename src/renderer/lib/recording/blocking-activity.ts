import { desktop } from '@renderer/lib/desktop'
import { listSaves } from './save-heartbeat'
import { useScreenRecordingStore } from './screen-recording-store'

export interface BlockingActivity {
  kind: 'meeting' | 'live' | 'screen'
  state: 'recording' | 'paused' | 'saving'
}

/** What a sign-out would cut off, in this window or another. */
export async function captureBlockingSignOut(): Promise<BlockingActivity | null> {
  const recording = await desktop.recording.getState().catch(() => null)
  if (recording && recording.kind !== 'none') {
    return { kind: recording.kind, state: recording.paused ? 'paused' : 'recording' }
  }
  // Signing out empties this window's memory.
  if (recording?.hasUnsavedSound) return { kind: 'meeting', state: 'saving' }
  return screenRecorderActivity() ?? meetingSaveActivity()
}

/** This window's recorder knows of a capture before the main process does, and of the work after it. */
function screenRecorderActivity(): BlockingActivity | null {
  const { globalRecordingMode: mode, phase } = useScreenRecordingStore.getState()
  if (mode === 'live' || mode === 'screen') return { kind: mode, state: phase === 'paused' ? 'paused' : 'recording' }
  // After Stop the main process is told first: the capture runs on for a moment, and the save begins after that.
  if (mode === 'meeting') return { kind: mode, state: 'saving' }
  if (phase === 'idle' || phase === 'editing') return null
  return { kind: 'screen', state: phase === 'processing' ? 'saving' : phase }
}

function meetingSaveActivity(): BlockingActivity | null {
  return listSaves().some((save) => save.doneAt === undefined) ? { kind: 'meeting', state: 'saving' } : null
}

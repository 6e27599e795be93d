/*
 * Reports what a sign-out would interrupt: a recording first, paused or not, and an unfinished
 * save only when nothing records.
 */
import { desktop } from '../desktop'
import { listSaves } from '../recovery/save-heartbeat'

export interface BlockingActivity {
  kind: 'meeting' | 'live' | 'screen'
  state: 'recording' | 'paused' | 'saving'
}

/** What a sign-out would cut off, in this window or another. */
export async function captureBlockingSignOut(): Promise<BlockingActivity | null> {
  // A failed call counts as no recording, so the saves are still checked.
  const recording = await desktop.recording.getState().catch(() => null)
  if (recording && recording.kind !== 'none') {
    return { kind: recording.kind, state: recording.paused ? 'paused' : 'recording' }
  }
  const isSaving = listSaves().some((save) => save.doneAt === undefined)
  return isSaving ? { kind: 'meeting', state: 'saving' } : null
}

import { PCM_FRAME_MS } from '@renderer/lib/audio/capture-graph'
import { getDesktopSetting } from '@renderer/lib/settings'
import { MINUTE, type Milliseconds } from '@shared/time/durations'

/** True for the frame that makes a recording as long as the person's limit, and again for each further such length. */
export function isAtLengthLimit(recordedMs: Milliseconds): boolean {
  const limit = Number(getDesktopSetting('recording_max_duration_min')) * MINUTE
  return limit > 0 && recordedMs % limit < PCM_FRAME_MS
}

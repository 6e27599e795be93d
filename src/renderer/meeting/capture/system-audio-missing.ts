/** Finds that the computer's sound has been silent for long, once the microphone shows that the meeting has begun. */

import { type Milliseconds, SECOND } from '@shared/time/durations'

const MIC_ACTIVE_THRESHOLD = 0.01
const SYSTEM_SILENCE_THRESHOLD = 0.001
const SUSTAINED_SILENCE_MS = 30 * SECOND

interface SystemAudioState {
  micEverActive: boolean
  /**
   * Null while the computer has sound, or as long as the microphone has not been heard.
   */
  systemSilenceStartedAt: Milliseconds | null
  missing: boolean
}

export function createInitialState(): SystemAudioState {
  return { micEverActive: false, systemSilenceStartedAt: null, missing: false }
}

export function tick(
  state: SystemAudioState,
  micLevel: number,
  systemLevel: number,
  now: Milliseconds,
): SystemAudioState {
  const micEverActive = state.micEverActive || micLevel > MIC_ACTIVE_THRESHOLD
  // Sound from the computer takes back `missing` and the start of the silence, but a microphone
  // heard once stays known.
  if (!micEverActive || systemLevel > SYSTEM_SILENCE_THRESHOLD) return { ...createInitialState(), micEverActive }

  // Silence before the microphone was heard does not count: with first speech at 40 s, `missing`
  // turns true at 70 s.
  const systemSilenceStartedAt = state.systemSilenceStartedAt ?? now
  const missing = state.missing || now - systemSilenceStartedAt >= SUSTAINED_SILENCE_MS
  return { micEverActive, systemSilenceStartedAt, missing }
}

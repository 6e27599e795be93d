/** Without the permission, macOS hands out no track for the computer's sound, ends it, or leaves it dead silent. */

import { tickCredit } from '@renderer/lib/audio/health/tick-credit'
import { type Milliseconds, SECOND } from '@shared/time/durations'

const SYSTEM_HEARD_FLOOR = 0.00001
const MIC_SPEECH_LEVEL = 0.01
const DEAD_SILENT_MS = 25 * SECOND
export const MIC_SPEECH_MS = 8 * SECOND

type MacSystemAudioVerdict = 'missing' | 'ended' | 'silent'

/**
 * The verdict and its display are kept apart: dismissing hides the warning, while the verdict
 * stays and blocks another one.
 */
export interface MacSystemAudioGuard {
  lastTickAt: Milliseconds | null
  /**
   * Once true, it stays true, and later ticks raise nothing more, even if the sound goes away
   * again.
   */
  heard: boolean
  showing: boolean
  verdict: MacSystemAudioVerdict | null
  runningMs: Milliseconds
  micSpeechMs: Milliseconds
}

export interface MacSystemAudioInput {
  systemTrack: 'live' | 'ended' | 'none'
  micLevel: number
  systemLevel: number
  paused: boolean
}

type MacSystemAudioEvent =
  | { kind: 'dead'; reason: MacSystemAudioVerdict; runningMs: Milliseconds; micSpeechMs: Milliseconds }
  | { kind: 'restored'; reason: MacSystemAudioVerdict }

export function createMacSystemAudioGuard(): MacSystemAudioGuard {
  return { lastTickAt: null, heard: false, showing: false, verdict: null, runningMs: 0, micSpeechMs: 0 }
}

export function tickMacSystemAudioGuard(
  previous: MacSystemAudioGuard,
  { systemTrack, micLevel, systemLevel, paused }: MacSystemAudioInput,
  now: Milliseconds,
): { state: MacSystemAudioGuard; event: MacSystemAudioEvent | null } {
  // The additions below change this copy, not the caller's state. The tick time moves on during a
  // pause too, so the paused time isn't credited afterwards.
  const state = { ...previous, lastTickAt: now }
  if (state.heard) return { state, event: null }
  // This comes before the check for a pause, so sound that is heard while paused also settles the
  // matter.
  if (systemTrack === 'live' && systemLevel > SYSTEM_HEARD_FLOOR) {
    // Without a warning on display there is nothing to take back, so no restored event is sent.
    const reason = state.showing ? state.verdict : null
    return { state: { ...state, heard: true, showing: false }, event: reason && { kind: 'restored', reason } }
  }
  if (paused) return { state, event: null }

  const credit = tickCredit(previous.lastTickAt, now)
  state.runningMs += credit
  if (micLevel > MIC_SPEECH_LEVEL) state.micSpeechMs += credit
  // A verdict that has been reached is not replaced, even if the track later changes from silent
  // to ended.
  const reason = state.verdict ? null : findVerdict(state, systemTrack)
  if (!reason) return { state, event: null }
  const { runningMs, micSpeechMs } = state
  return {
    state: { ...state, verdict: reason, showing: true },
    event: { kind: 'dead', reason, runningMs, micSpeechMs },
  }
}

/** The verdict stays, so nothing more is raised. */
export function dismissMacSystemAudioGuard(state: MacSystemAudioGuard): MacSystemAudioGuard {
  return { ...state, showing: false }
}

/**
 * A track that is absent or ended is judged at once. Silence on a live track needs both times: 40
 * s of running with 5 s of speech gives null, and 25 s with 8 s gives silent.
 */
function findVerdict(
  { runningMs, micSpeechMs }: MacSystemAudioGuard,
  systemTrack: MacSystemAudioInput['systemTrack'],
): MacSystemAudioVerdict | null {
  if (systemTrack === 'none') return 'missing'
  if (systemTrack === 'ended') return 'ended'
  return runningMs >= DEAD_SILENT_MS && micSpeechMs >= MIC_SPEECH_MS ? 'silent' : null
}

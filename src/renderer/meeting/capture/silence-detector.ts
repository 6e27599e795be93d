/** Finds a source that has been silent since the meeting began. One that has worked is never warned about. */

import { tickCredit } from '@renderer/lib/audio/health/tick-credit'
import { type Milliseconds, SECOND } from '@shared/time/durations'

export const MIC_SILENCE_FLOOR = 0.005
export const SYSTEM_SILENCE_FLOOR = 0.001
const MIC_SILENCE_MS = 45 * SECOND
export const SYSTEM_SILENCE_MS = 60 * SECOND
/** Somebody who only listens says no more than hello. */
const CONFIRM_HEARD_MS = SECOND

export type SoundSource = 'mic' | 'system'

interface SourceSilence {
  heardMs: Milliseconds
  confirmed: boolean
  /**
   * The time of the first quiet tick in the current stretch; null while sound is heard, the
   * meeting is paused or the source is not expected.
   */
  quietSince: Milliseconds | null
  warning: boolean
  /** How many times the warning rose. */
  episodes: number
  dismissed: boolean
}

export interface SilenceState extends Record<SoundSource, SourceSilence> {
  lastTickAt: Milliseconds | null
}

export interface SilenceInput {
  micLevel: number
  systemLevel: number
  /** Whether the meeting records that source at all. */
  expectMic: boolean
  expectSystem: boolean
  paused: boolean
}

const LIMITS = {
  mic: { floor: MIC_SILENCE_FLOOR, windowMs: MIC_SILENCE_MS },
  system: { floor: SYSTEM_SILENCE_FLOOR, windowMs: SYSTEM_SILENCE_MS },
}

export function createInitialState(): SilenceState {
  // Both sources start out as the same object. Ticking and dismissing make copies, so a change to
  // one doesn't reach the other; writing into it directly would.
  const source = { heardMs: 0, confirmed: false, quietSince: null, warning: false, episodes: 0, dismissed: false }
  return { mic: source, system: source, lastTickAt: null }
}

export function tick(state: SilenceState, input: SilenceInput, now: Milliseconds): SilenceState {
  function advance(name: SoundSource, level: number, isExpected: boolean): SourceSilence {
    const source = state[name]
    // Ends the quiet stretch and its warning but keeps the heard time, the episode count and the
    // dismissal.
    const cleared = { ...source, quietSince: null, warning: false }
    // A pause makes the window start over: after 50 quiet seconds and a pause, the computer's
    // sound needs another full 60 s.
    if (!isExpected || input.paused) return cleared
    if (level > LIMITS[name].floor) {
      // Heard time adds up over separate sounds, so two half seconds confirm a source as well as
      // one whole second.
      const heardMs = source.heardMs + tickCredit(state.lastTickAt, now)
      return { ...cleared, heardMs, confirmed: heardMs >= CONFIRM_HEARD_MS }
    }
    if (source.confirmed || source.dismissed) return cleared

    const quietSince = source.quietSince ?? now
    // True just for the tick on which the warning goes up, so the episode count grows once per
    // warning. A microphone that is quiet from 10 s on warns at 55 s.
    const rises = !source.warning && now - quietSince >= LIMITS[name].windowMs
    return rises ? { ...source, quietSince, warning: true, episodes: source.episodes + 1 } : { ...source, quietSince }
  }

  return {
    mic: advance('mic', input.micLevel, input.expectMic),
    system: advance('system', input.systemLevel, input.expectSystem),
    lastTickAt: now,
  }
}

/** The person closed that source's warning. */
export function dismiss(state: SilenceState, source: SoundSource): SilenceState {
  return { ...state, [source]: { ...state[source], dismissed: true, warning: false } }
}

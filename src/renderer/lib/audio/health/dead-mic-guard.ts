import { type Milliseconds, SECOND } from '@shared/time/durations'
import { tickCredit } from './tick-credit'

/** −120 dB, far below the noise of any real microphone. */
const DEAD_MIC_RMS = 1e-6
export const DEAD_AFTER_MS = 10 * SECOND
export const MAX_REOPENS = 3
/** A late tick, as after sleep, proves no silence for all the time since the last one. */
export const MAX_SAMPLE_CREDIT_MS = 2 * SECOND

interface DeadMicGuard {
  lastSampleMs: Milliseconds | null
  deadMs: Milliseconds
  reopens: number
  gaveUp: boolean
}

interface DeadMicSample {
  nowMs: Milliseconds
  /** Null when it was not read. */
  micRms: number | null
  paused: boolean
}

type DeadMicEvent =
  | { kind: 'none' }
  | { kind: 'reopen'; deadMs: Milliseconds; attempt: number }
  | { kind: 'gave-up'; deadMs: Milliseconds; reopens: number }

export function createDeadMicGuard(): DeadMicGuard {
  return { lastSampleMs: null, deadMs: 0, reopens: 0, gaveUp: false }
}

/** One step of the rule for a microphone that sends digital silence: open it again a few times, then give up. */
export function tickDeadMicGuard(
  guard: DeadMicGuard,
  { nowMs, micRms, paused }: DeadMicSample,
): { state: DeadMicGuard; event: DeadMicEvent } {
  const next = (changes: Partial<DeadMicGuard>, event: DeadMicEvent = { kind: 'none' }) => ({
    state: { ...guard, lastSampleMs: nowMs, ...changes },
    event,
  })
  if (paused || micRms === null || !Number.isFinite(micRms)) return next({})
  if (micRms > DEAD_MIC_RMS) return next({ deadMs: 0 })

  const deadMs = guard.deadMs + tickCredit(guard.lastSampleMs, nowMs, MAX_SAMPLE_CREDIT_MS)
  const { reopens, gaveUp } = guard
  if (deadMs < DEAD_AFTER_MS || gaveUp) return next({ deadMs })
  if (reopens >= MAX_REOPENS) return next({ deadMs: 0, gaveUp: true }, { kind: 'gave-up', deadMs, reopens })
  return next({ deadMs: 0, reopens: reopens + 1 }, { kind: 'reopen', deadMs, attempt: reopens + 1 })
}

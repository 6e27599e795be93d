/** Finds that a recording's output is dead silent although its inputs carry sound. */

import { type Milliseconds, SECOND } from '@shared/time/durations'

const DEAD_OUTPUT_MS = 5 * SECOND
const RECOVERY_SETTLE_MS = 5 * SECOND
const MAX_RECOVERY_ATTEMPTS = 3

const DEAD_OUTPUT_RMS = 0.000001
const LIVE_INPUT_RMS = 0.01
/** No leveler or balance takes away this much. */
const OUTPUT_TO_INPUT_RATIO = 0.001

interface OutputWatchdogInput {
  outputRms: number
  /** The loudest input's. */
  inputRms: number
  /** How much was recorded since the last tick: 0 during a pause. */
  recordedMs: Milliseconds
}

interface OutputWatchdogState {
  /** Since the first sound that did not arrive. */
  silentMs: Milliseconds
  /** The part of that time in which an input had sound. */
  missedMs: Milliseconds
  /** One more than the attempts once it has given up. */
  attempt: number
}

export type OutputWatchdogAction =
  | { kind: 'none' }
  | { kind: 'recover'; attempt: number; deadForMs: Milliseconds }
  | { kind: 'recovered' | 'failed'; silentMs: Milliseconds }

export function createWatchdogState(): OutputWatchdogState {
  return { silentMs: 0, missedMs: 0, attempt: 0 }
}

export function tickWatchdog(
  previous: OutputWatchdogState,
  { outputRms, inputRms, recordedMs }: OutputWatchdogInput,
): { state: OutputWatchdogState; action: OutputWatchdogAction } {
  if (outputRms > DEAD_OUTPUT_RMS) {
    const silentMs = previous.silentMs + recordedMs
    return {
      state: createWatchdogState(),
      action: previous.attempt > 0 ? { kind: 'recovered', silentMs } : { kind: 'none' },
    }
  }
  const missedMs = previous.missedMs + (inputRms > LIVE_INPUT_RMS ? recordedMs : 0)
  const silentMs = missedMs > 0 ? previous.silentMs + recordedMs : 0
  const isDue = missedMs >= DEAD_OUTPUT_MS + previous.attempt * RECOVERY_SETTLE_MS
  if (!isDue || previous.attempt > MAX_RECOVERY_ATTEMPTS) {
    return { state: { ...previous, missedMs, silentMs }, action: { kind: 'none' } }
  }
  const attempt = previous.attempt + 1
  return {
    state: { missedMs, silentMs, attempt },
    action:
      attempt > MAX_RECOVERY_ATTEMPTS
        ? { kind: 'failed', silentMs }
        : { kind: 'recover', attempt, deadForMs: silentMs },
  }
}

export type OutputProblem = 'context-not-running' | 'non-finite-output' | 'silent-output-live-inputs'

/** Null for an output that carries what its inputs have, which may be nothing. An input is null when it is not measured. */
export function classifyOutput(levels: {
  outputRms: number
  micRms: number | null
  systemRms: number | null
  contextState: AudioContextState
}): OutputProblem | null {
  if (levels.contextState !== 'running') return 'context-not-running'
  if (!Number.isFinite(levels.outputRms)) return 'non-finite-output'
  const inputs = [levels.micRms, levels.systemRms].filter((level) => level !== null)
  // A broken input counts as a live one.
  const loudest = Math.max(0, ...inputs.map((level) => (Number.isFinite(level) ? level : 1)))
  if (loudest < LIVE_INPUT_RMS) return null
  const floor = Math.max(DEAD_OUTPUT_RMS, loudest * OUTPUT_TO_INPUT_RATIO)
  return levels.outputRms < floor ? 'silent-output-live-inputs' : null
}

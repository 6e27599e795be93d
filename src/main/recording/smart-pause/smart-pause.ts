import type {
  PauseRequest,
  SmartPauseSettings,
  SmartPauseSnapshot,
  SmartPauseState,
} from '@bridge/namespaces/smart-pause'
import { createLogger } from '@node/log'
import { Emitter } from '@shared/events'
import { MINUTE } from '@shared/time/durations'

const log = createLogger('SmartPause')

const SMART_PAUSE_DEFAULT_SETTINGS: SmartPauseSettings = {
  pausedGraceMin: 5,
  pausedIdleTerminateMin: 10,
  pausedTerminatedFinalizeMin: 60,
  idleAutopauseTerminateMin: 10,
}

const INITIAL_SNAPSHOT: SmartPauseSnapshot = {
  state: 'RECORDING',
  trigger: null,
  sessionId: null,
  streamingSessionId: null,
  pauseStartedAt: null,
  terminatedAt: null,
  preTerminateTurnCount: 0,
  settings: SMART_PAUSE_DEFAULT_SETTINGS,
}

const PAUSED_STATES: SmartPauseState[] = ['PAUSED', 'PAUSED_WAITING_CONFIRMATION']
const TERMINATED_STATES: SmartPauseState[] = ['TERMINATING', 'PAUSED_TERMINATED', 'AUTO_FINALIZED']

/** A timer set for longer than this would fire at once. */
const LONGEST_DELAY_MS = 2 ** 31 - 1

/**
 * Keeps the time of a pause, so that a forgotten recording first ends its cloud stream and is later saved. It only
 * names the states; the recording's page acts on them. Every operation returns the snapshot after it.
 */
export class SmartPause extends Emitter<{ changed: [snapshot: SmartPauseSnapshot] }> {
  #snapshot = INITIAL_SNAPSHOT
  #timers: NodeJS.Timeout[] = []

  getSmartPauseState(): SmartPauseSnapshot {
    return structuredClone(this.#snapshot)
  }

  /** From any state. Settings that were given once stay in force. */
  startPause({
    trigger,
    sessionId = null,
    streamingSessionId = null,
    settings: given,
  }: PauseRequest): SmartPauseSnapshot {
    const settings = { ...this.#snapshot.settings, ...given }
    this.clearTimers()
    this.#after(trigger === 'idle' ? 1 : settings.pausedGraceMin * MINUTE, () =>
      this.#transition({ state: 'PAUSED_WAITING_CONFIRMATION' }),
    )
    this.#after(settings.pausedIdleTerminateMin * MINUTE, () => this.terminate('timeout'))
    const pause = { trigger, sessionId, streamingSessionId, settings, pauseStartedAt: Date.now() }
    return this.#transition({ ...INITIAL_SNAPSHOT, ...pause, state: 'PAUSED' })
  }

  confirmStillThere(): SmartPauseSnapshot {
    if (!this.#isIn(PAUSED_STATES)) return this.getSmartPauseState()
    return this.startPause({ ...this.#snapshot, trigger: this.#snapshot.trigger ?? 'user' })
  }

  /** A terminated pause keeps its state, but the recording that was resumed or stopped is no longer saved by the timer. */
  resumeFromPaused(): SmartPauseSnapshot {
    this.clearTimers()
    if (!this.#isIn(PAUSED_STATES)) return this.getSmartPauseState()
    return this.#transition({ state: 'RECORDING', trigger: null, pauseStartedAt: null, terminatedAt: null })
  }

  terminate(reason: string, preTerminateTurnCount = this.#snapshot.preTerminateTurnCount): SmartPauseSnapshot {
    if (this.#isIn(TERMINATED_STATES)) return this.getSmartPauseState()
    this.clearTimers()
    this.#after(this.#snapshot.settings.pausedTerminatedFinalizeMin * MINUTE, () =>
      this.#transition({ state: 'AUTO_FINALIZED' }),
    )
    this.#transition({ state: 'TERMINATING', terminatedAt: Date.now(), preTerminateTurnCount })
    log.info(`Terminate sent (reason=${reason})`)
    return this.#transition({ state: 'PAUSED_TERMINATED' })
  }

  clearTimers(): void {
    for (const timer of this.#timers.splice(0)) clearTimeout(timer)
  }

  #isIn(states: SmartPauseState[]): boolean {
    return states.includes(this.#snapshot.state)
  }

  #after(delayMs: number, step: () => void): void {
    this.#timers.push(setTimeout(step, Math.min(delayMs, LONGEST_DELAY_MS)))
  }

  #transition(changes: Partial<SmartPauseSnapshot>): SmartPauseSnapshot {
    const previous = this.#snapshot.state
    this.#snapshot = { ...this.#snapshot, ...changes }
    const { state, trigger, sessionId, streamingSessionId } = this.#snapshot
    log.info(`${previous} -> ${state}`, { trigger, sessionId, streamingSessionId })
    this.emit('changed', this.getSmartPauseState())
    return this.getSmartPauseState()
  }
}

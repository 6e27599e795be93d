/*
 * Keeps a diagnostic record of one AudioContext: its state at construction, the outcome of one
 * resume attempt if it was not running, and its later state changes. Times are whole milliseconds
 * since construction.
 */
import { errorMessage } from '@shared/errors'

const MAX_STATE_CHANGES = 20

/** Starts a new context if need be, and remembers what became of it, for reports on silent recordings. */
export class ContextHistory {
  readonly #createdAt = performance.now()
  readonly #initialState: AudioContextState
  #initialResume = 'not-needed'
  #stateChanges: string[] = []

  constructor(private readonly context: AudioContext) {
    this.#initialState = context.state
    context.addEventListener('statechange', () => {
      // Slicing from the end drops the oldest entry beyond 20. An entry reads like
      // `suspended@152`.
      this.#stateChanges = [...this.#stateChanges, `${context.state}@${this.#ageMs}`].slice(-MAX_STATE_CHANGES)
    })
    if (context.state !== 'running') void this.#resume()
  }

  describe() {
    return {
      ctxState: this.context.state,
      ctxSampleRate: this.context.sampleRate,
      ctxAgeMs: this.#ageMs,
      ctxInitialState: this.#initialState,
      ctxInitialResume: this.#initialResume,
      ctxStateChanges: this.#stateChanges.join(',') || 'none',
    }
  }

  get #ageMs(): number {
    return Math.round(performance.now() - this.#createdAt)
  }

  async #resume(): Promise<void> {
    this.#initialResume = 'pending'
    try {
      await this.context.resume()
      // Read after the await, so it shows the state actually reached, not just that the promise
      // resolved.
      this.#initialResume = `resolved:${this.context.state}@${this.#ageMs}`
    } catch (error) {
      this.#initialResume = `rejected:${errorMessage(error)}@${this.#ageMs}`
    }
  }
}

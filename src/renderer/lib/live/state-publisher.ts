import { type CaptureState, createCaptureState } from './capture-state'

export type StateListener<Time extends number = number> = (state: CaptureState<Time>) => void

/** A listener's error is thrown again after the current task, so that the frame in hand is still delivered. */
function notifyStateListener<State>(listener: ((state: State) => void) | null, state: State): void {
  try {
    listener?.(state)
  } catch (error) {
    queueMicrotask(() => {
      throw error
    })
  }
}

/** Holds a manager's state. A published state object is never changed afterwards. */
export class StatePublisher<Time extends number> {
  #state = createCaptureState<Time>()
  #listener: StateListener<Time> | null = null

  /** `feedCaptions` gets every state too, whoever listens. */
  constructor(private readonly feedCaptions: StateListener<Time>) {}

  get state(): CaptureState<Time> {
    return this.#state
  }

  /** Replaces the one listener. */
  setListener(listener: StateListener<Time> | null): void {
    this.#listener = listener
  }

  /** Publishes nothing when no field changes. */
  update(changes: Partial<CaptureState<Time>>): void {
    const fields = Object.keys(changes) as (keyof CaptureState)[]
    if (fields.some((field) => changes[field] !== this.#state[field])) this.#publish({ ...this.#state, ...changes })
  }

  /** Starts over from a fresh state. */
  reset(fields: Partial<CaptureState<Time>>): void {
    this.#publish({ ...createCaptureState<Time>(), ...fields })
  }

  #publish(state: CaptureState<Time>): void {
    this.#state = state
    // First, because the listener may publish a newer state before it returns.
    this.feedCaptions(state)
    notifyStateListener(this.#listener, state)
  }
}

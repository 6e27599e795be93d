import { SAMPLING_RATE } from '@node/speech/window-wav'
import type { Seconds } from '@shared/time/durations'

/** The sound that has arrived and that the engine has not been given yet. */
export class FrameQueue {
  readonly #frames: Int16Array[] = []
  #received = 0
  #taken = 0

  get receivedSec(): Seconds {
    return this.#received / SAMPLING_RATE
  }

  /** The session time of the oldest waiting sample. */
  get takenSec(): Seconds {
    return this.#taken / SAMPLING_RATE
  }

  get waitingSec(): Seconds {
    return (this.#received - this.#taken) / SAMPLING_RATE
  }

  push(frame: Int16Array): void {
    this.#frames.push(frame)
    this.#received += frame.length
  }

  /** The oldest frames, until they make up `seconds` or none is left. */
  take(seconds: Seconds): Int16Array[] {
    const until = this.#taken + seconds * SAMPLING_RATE
    let count = 0
    for (const frame of this.#frames) {
      if (this.#taken >= until) break
      this.#taken += frame.length
      count++
    }
    return this.#frames.splice(0, count)
  }
}

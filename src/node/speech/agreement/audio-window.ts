import type { Seconds } from '@shared/time/durations'
import { SAMPLING_RATE } from '../window-wav'

/** The stretch of a session's audio that is still being decoded. */
export class AudioWindow {
  #store = new Int16Array(0)
  #length = 0
  #cutSamples = 0

  constructor(private readonly origin: Seconds) {}

  get start(): Seconds {
    return this.origin + this.#cutSamples / SAMPLING_RATE
  }

  get end(): Seconds {
    return this.origin + (this.#cutSamples + this.#length) / SAMPLING_RATE
  }

  /** No copy, and no later `append` or `cutBefore` changes it. */
  get samples(): Int16Array {
    return this.#store.subarray(0, this.#length)
  }

  append(frame: Int16Array): void {
    const length = this.#length + frame.length
    if (length > this.#store.length) {
      const grown = new Int16Array(length * 2)
      grown.set(this.samples)
      this.#store = grown
    }
    this.#store.set(frame, this.#length)
    this.#length = length
  }

  /** Returns the seconds that were cut: none when that would leave nothing. */
  cutBefore(time: Seconds): Seconds {
    const count = Math.floor((time - this.start) * SAMPLING_RATE)
    if (!(count > 0 && count < this.#length)) return 0
    this.#store = this.#store.subarray(count)
    this.#length -= count
    this.#cutSamples += count
    return count / SAMPLING_RATE
  }
}

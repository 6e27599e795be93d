import { type Milliseconds, SECOND } from '@shared/time/durations'
import { meanLevel } from './mean-level'

/** A fraction of full scale. */
const SOUND_LEVEL = 0.01
/** Longer than a notification's chime. */
const SOUND_MIN_RUN_MS: Milliseconds = 1500
/** Longer than the gap between two words. */
const SOUND_MAX_DIP_MS: Milliseconds = 400
const SOUND_BLOCK_MS: Milliseconds = 20
const SAMPLE_RATE = 16_000
const BLOCK_LENGTH = (SAMPLE_RATE * SOUND_BLOCK_MS) / SECOND

/** Finds runs of sound in PCM. A run may span frames and bridge short dips. */
export class SustainedSoundMeter {
  #runMs = 0
  #dipMs = 0

  /** True when a long enough run was heard in this frame. */
  feed(pcm: Int16Array): boolean {
    let isSustained = false

    for (let start = 0; start < pcm.length; start += BLOCK_LENGTH) {
      const end = Math.min(start + BLOCK_LENGTH, pcm.length)
      const blockMs = ((end - start) * SECOND) / SAMPLE_RATE
      if (meanLevel(pcm, start, end) >= SOUND_LEVEL) {
        this.#runMs += this.#dipMs + blockMs
        this.#dipMs = 0
        isSustained ||= this.#runMs >= SOUND_MIN_RUN_MS
      } else if (this.#runMs > 0) {
        this.#dipMs += blockMs
        if (this.#dipMs > SOUND_MAX_DIP_MS) this.reset()
      }
    }
    return isSustained
  }

  reset(): void {
    this.#runMs = 0
    this.#dipMs = 0
  }
}

import { type Milliseconds, SECOND } from '@shared/time/durations'
import { meanLevel } from './mean-level'

/** A fraction of full scale. */
const SOUND_LEVEL = 0.01
/** Longer than a notification's chime. */
const SOUND_MIN_RUN_MS: Milliseconds = 1500
/** Longer than the gap between two words. */
const SOUND_MAX_DIP_MS: Milliseconds = 400
const SOUND_BLOCK_MS: Milliseconds = 20

const DEFAULTS = { sampleRate: 16_000, level: SOUND_LEVEL, minRunMs: SOUND_MIN_RUN_MS, maxDipMs: SOUND_MAX_DIP_MS }

/** Finds runs of sound in PCM. A run may span frames and bridge short dips. */
export class SustainedSoundMeter {
  readonly #settings: typeof DEFAULTS
  #runMs = 0
  #dipMs = 0

  constructor(settings: Partial<typeof DEFAULTS> = {}) {
    this.#settings = { ...DEFAULTS, ...settings }
  }

  /** True when a long enough run was heard in this frame. */
  feed(pcm: Int16Array): boolean {
    const { sampleRate, level, minRunMs, maxDipMs } = this.#settings
    const blockLength = Math.max(1, Math.round((sampleRate * SOUND_BLOCK_MS) / SECOND))
    let isSustained = false

    for (let start = 0; start < pcm.length; start += blockLength) {
      const end = Math.min(start + blockLength, pcm.length)
      const blockMs = ((end - start) * SECOND) / sampleRate
      if (meanLevel(pcm, start, end) >= level) {
        this.#runMs += this.#dipMs + blockMs
        this.#dipMs = 0
        isSustained ||= this.#runMs >= minRunMs
      } else if (this.#runMs > 0) {
        this.#dipMs += blockMs
        if (this.#dipMs > maxDipMs) this.reset()
      }
    }
    return isSustained
  }

  reset(): void {
    this.#runMs = 0
    this.#dipMs = 0
  }
}

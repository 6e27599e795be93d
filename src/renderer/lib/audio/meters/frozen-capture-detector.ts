import { type Milliseconds, SECOND } from '@shared/time/durations'

const CAPTURE_FROZEN_AFTER_MS: Milliseconds = 20 * SECOND

/**
 * Notices a capture graph that stopped running. Live sound never repeats a level exactly and true silence reads zero,
 * so a level above zero that repeats on every source, while the PCM is silent, comes from frozen analysers.
 */
export class FrozenCaptureDetector {
  #prev: readonly number[] | null = null
  #prevAtMs = 0
  #frozenSinceMs: Milliseconds | null = null

  /** Takes one level for each source. */
  sample(levels: readonly number[], nowMs: Milliseconds): void {
    const prev = this.#prev
    const isRepeat =
      prev?.length === levels.length &&
      levels.every((level, index) => level === prev[index]) &&
      levels.some((level) => level > 0)
    this.#frozenSinceMs = isRepeat ? (this.#frozenSinceMs ?? this.#prevAtMs) : null
    this.#prev = [...levels]
    this.#prevAtMs = nowMs
  }

  isFrozen(nowMs: Milliseconds, lastAudiblePcmAtMs: Milliseconds, afterMs = CAPTURE_FROZEN_AFTER_MS): boolean {
    return this.#frozenSinceMs !== null && nowMs - Math.max(this.#frozenSinceMs, lastAudiblePcmAtMs) >= afterMs
  }

  reset(): void {
    this.#prev = null
    this.#prevAtMs = 0
    this.#frozenSinceMs = null
  }
}

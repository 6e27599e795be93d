import type { Milliseconds } from '@shared/time/durations'

/** Counts the time since it was made, without the pauses. */
export class PausableClock {
  #startedAt = performance.now()
  #pausedAt: Milliseconds | null = null

  get elapsedMs(): Milliseconds {
    return (this.#pausedAt ?? performance.now()) - this.#startedAt
  }

  pause(): void {
    this.#pausedAt ??= performance.now()
  }

  resume(): void {
    if (this.#pausedAt === null) return
    this.#startedAt += performance.now() - this.#pausedAt
    this.#pausedAt = null
  }
}

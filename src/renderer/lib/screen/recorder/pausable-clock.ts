import type { Milliseconds } from '@shared/time/durations'

/** Counts time without the pauses. */
export class PausableClock {
  #startedAt = performance.now()
  #pausedAt: Milliseconds | null = null

  get elapsedMs(): Milliseconds {
    return (this.#pausedAt ?? performance.now()) - this.#startedAt
  }

  restart(): void {
    this.#startedAt = performance.now()
    this.#pausedAt = null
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

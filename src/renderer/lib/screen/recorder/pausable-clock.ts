/*
 * Measures on performance.now(), which a correction of the system's clock does not shift, and
 * stands still from pause() to resume().
 */
import type { Milliseconds } from '@shared/time/durations'

/** Counts time without the pauses. */
export class PausableClock {
  #startedAt = performance.now()
  #pausedAt: Milliseconds | null = null

  get elapsedMs(): Milliseconds {
    return (this.#pausedAt ?? performance.now()) - this.#startedAt
  }

  get isPaused(): boolean {
    return this.#pausedAt !== null
  }

  /** A pause stays one. */
  restart(elapsedMs: Milliseconds = 0): void {
    const now = performance.now()
    this.#startedAt = now - elapsedMs
    // Moves a pause that is already there: restart(500) while paused reads 500 until resume().
    this.#pausedAt &&= now
  }

  pause(): void {
    this.#pausedAt ??= performance.now()
  }

  resume(): void {
    if (this.#pausedAt === null) return
    // Started at 0, paused at 400, resumed at 1000: the start moves to 600, so the clock goes on
    // from 400.
    this.#startedAt += performance.now() - this.#pausedAt
    this.#pausedAt = null
  }
}

/*
 * Measures the time to a recording's first sound, with the current run as its only state. `begin`
 * opens a window; `audible` or the timer, whichever is first, clears the run and calls back, and
 * `end` drops it silently.
 */
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'

interface CaptureProbeOptions {
  windowMs: Milliseconds
  onAudible(secondsFromStart: Seconds): void
  onSilent(): void
  now?(): Milliseconds
}

/** Waits for a recording's first audible sound. Each `begin` has one outcome, unless `end` comes first. */
export class CaptureProbe {
  #run: { startedAt: Milliseconds; timer: ReturnType<typeof setTimeout> } | null = null

  constructor(private readonly options: CaptureProbeOptions) {}

  get active(): boolean {
    return this.#run !== null
  }

  begin(): void {
    this.end()
    const timer = setTimeout(() => {
      this.end()
      this.options.onSilent()
    }, this.options.windowMs)
    this.#run = { startedAt: this.#now(), timer }
  }

  audible(): void {
    if (!this.#run) return
    const seconds = (this.#now() - this.#run.startedAt) / SECOND
    // Ends the run before the callback, which may then call `begin` without losing the new run.
    this.end()
    this.options.onAudible(seconds)
  }

  end(): void {
    clearTimeout(this.#run?.timer)
    this.#run = null
  }

  #now(): Milliseconds {
    return this.options.now?.() ?? performance.now()
  }
}

import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'
import { type CaptureParts, describeParts } from './capture-parts'
import type { CaptureRateReport } from './capture-rate'

const SILENT_RUN_MS = 3 * SECOND
const RATE_WINDOW_MS = MINUTE
const LOW_RATE = 0.9

interface CaptureHealthOptions {
  /** Called at most once. */
  onRateLow?(report: CaptureRateReport): void
  log?: Pick<Console, 'warn'>
}

/** Logs what goes wrong with a capture without an error: a part that stops, digital silence, a slow clock. */
export class CaptureHealthMonitor {
  #listening = new AbortController()
  #zeroRunMs = 0
  #window: { startedAt: number; audioMs: number } | null = null
  #hasReportedRate = false

  /** `parts` is asked each time, because a track can be exchanged. */
  constructor(
    private readonly tag: string,
    private readonly parts: () => CaptureParts,
    private readonly options: CaptureHealthOptions = {},
  ) {}

  /** Call it again after a track was exchanged. */
  attach(): this {
    this.detach()
    this.#listening = new AbortController()
    const { signal } = this.#listening
    const { contexts, tracks } = this.parts()
    for (const [name, context] of Object.entries(contexts)) {
      context?.addEventListener('statechange', () => this.#warn(`context ${name} is now ${context.state}`), { signal })
    }
    for (const [name, track] of Object.entries(tracks)) {
      for (const event of ['ended', 'mute', 'unmute']) {
        track?.addEventListener(event, () => this.#warn(`track ${name}: ${event}`), { signal })
      }
    }
    return this
  }

  detach(): void {
    this.#listening.abort()
  }

  /** For the end of a pause, whose missing frames say nothing about the clock. */
  restartRateWindow(): void {
    this.#window = null
  }

  onPcmFrame(samples: Int16Array, durationMs: Milliseconds): void {
    this.#watchSilence(samples, durationMs)
    this.#watchRate(durationMs)
  }

  #watchSilence(samples: Int16Array, durationMs: Milliseconds): void {
    const hasWarned = this.#zeroRunMs >= SILENT_RUN_MS
    this.#zeroRunMs = isDigitalSilence(samples) ? this.#zeroRunMs + durationMs : 0
    if (hasWarned && this.#zeroRunMs === 0) this.#warn('audio is back')
    if (!hasWarned && this.#zeroRunMs >= SILENT_RUN_MS) this.#warn(`${SILENT_RUN_MS} ms of exact digital silence`)
  }

  #watchRate(durationMs: Milliseconds): void {
    if (this.#hasReportedRate) return
    const now = performance.now()
    // The window begins with a frame, whose sound lies before it.
    if (this.#window) this.#window.audioMs += durationMs
    else this.#window = { startedAt: now, audioMs: 0 }

    const { startedAt, audioMs } = this.#window
    const windowMs = now - startedAt
    if (windowMs < RATE_WINDOW_MS) return
    this.#window = { startedAt: now, audioMs: 0 }
    const ratio = audioMs / windowMs
    if (ratio >= LOW_RATE) return
    this.#hasReportedRate = true
    this.#warn(`sound arrives at ${ratio.toFixed(2)} of real time`)
    this.options.onRateLow?.({ ratio, windowMs, audioMs, visibility: document.visibilityState })
  }

  #warn(what: string): void {
    const { log = console } = this.options
    log.warn(`${this.tag} capture: ${what}; ${describeParts(this.parts())}`)
  }
}

export function isDigitalSilence(samples: Int16Array): boolean {
  return samples.every((sample) => sample === 0)
}

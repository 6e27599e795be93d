import type { Milliseconds } from '@shared/time/durations'

export const MIC_SPEECH_RMS = 0.01
const MIC_SPEECH_MIN_MS: Milliseconds = 1000
const MIC_SPEECH_WINDOW_MS: Milliseconds = 5000
/** A late sample says nothing about the time before it. */
const MAX_SAMPLE_GAP_MS: Milliseconds = 250

const DEFAULTS = { thresholdRms: MIC_SPEECH_RMS, minSpeechMs: MIC_SPEECH_MIN_MS, windowMs: MIC_SPEECH_WINDOW_MS }

/** Tells speech from room noise and key clicks by the microphone's levels. */
export class MicSpeechMeter {
  readonly #settings: typeof DEFAULTS
  #windowStartMs = -1
  #lastSampleMs = -1
  #lastRms = -1
  #speechMs = 0
  #prevLoud = false

  constructor(settings: Partial<typeof DEFAULTS> = {}) {
    this.#settings = { ...DEFAULTS, ...settings }
  }

  /** True once the current window has held enough speech. */
  sample(rms: number, nowMs: Milliseconds): boolean {
    const { thresholdRms, minSpeechMs, windowMs } = this.#settings
    if (this.#windowStartMs < 0 || nowMs - this.#windowStartMs >= windowMs) {
      this.#windowStartMs = nowMs
      this.#speechMs = 0
    }

    // Live sound never repeats a level exactly; a frozen analyser does.
    const isLoud = rms !== this.#lastRms && rms >= thresholdRms
    if (isLoud && this.#prevLoud) this.#speechMs += Math.min(Math.max(nowMs - this.#lastSampleMs, 0), MAX_SAMPLE_GAP_MS)

    this.#lastSampleMs = nowMs
    this.#lastRms = rms
    this.#prevLoud = isLoud
    return this.#speechMs >= minSpeechMs
  }

  reset(): void {
    this.#windowStartMs = -1
    this.#lastSampleMs = -1
    this.#lastRms = -1
    this.#speechMs = 0
    this.#prevLoud = false
  }
}

import { copyFinite } from '../processor'
import type { CancelBlock } from '../protocol'
import { type Aec3Stats, FRAME } from './protocol'

/** A reference below about −50 dBFS causes no echo worth measuring. */
const QUIET_FRAME_ENERGY = 0.003 ** 2 * FRAME

const newInterval = () => ({ busyMs: 0, maxFrameMs: 0, energyIn: 0, energyOut: 0 })

/** Cleans the worker's frames in place and keeps the statistics. */
export class FrameCleaner {
  readonly #cleaned = new Float32Array(FRAME)
  #frames = 0
  #errors = 0
  #interval = newInterval()

  constructor(private readonly cancel: CancelBlock) {}

  /** A frame that the canceller rejects stays as it came. */
  clean(samples: Float32Array): void {
    const startedAt = performance.now()
    copyFinite(samples, samples)
    const microphone = samples.subarray(0, FRAME)
    const reference = samples.subarray(FRAME)
    try {
      this.cancel(microphone, reference, this.#cleaned)
      if (energyOf(reference) > QUIET_FRAME_ENERGY) {
        this.#interval.energyIn += energyOf(microphone)
        this.#interval.energyOut += energyOf(this.#cleaned)
      }
      copyFinite(this.#cleaned, microphone)
    } catch {
      this.#errors++
    }
    const tookMs = performance.now() - startedAt
    this.#frames++
    this.#interval.busyMs += tookMs
    this.#interval.maxFrameMs = Math.max(this.#interval.maxFrameMs, tookMs)
  }

  /** Times and echo reduction count from the previous call, frames and errors from the start. */
  takeStats(): Aec3Stats {
    const { busyMs, maxFrameMs, energyIn, energyOut } = this.#interval
    this.#interval = newInterval()
    const erleDb = energyIn > 0 && energyOut > 0 ? 10 * Math.log10(energyIn / energyOut) : null
    return { frames: this.#frames, erleDb, delayMs: null, busyMs, maxFrameMs, errors: this.#errors }
  }
}

function energyOf(samples: Float32Array): number {
  let energy = 0
  for (const sample of samples) energy += sample * sample
  return energy
}

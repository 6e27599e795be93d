import type { Seconds } from '@shared/time/durations'

/** The new audio that a decode waits for. */
export const MIN_CHUNK_SIZE: Seconds = 1
/** Whisper takes nearly as long for a short window as for a long one, so fewer decodes are much less work. */
const STEPPED_ASIDE_CHUNK_SIZE: Seconds = 5

const SLOW_DECODE_SEC: Seconds = 4
/** One slow decode may be the engine's restart. */
const SLOW_DECODES_IN_A_ROW = 3

/** Whether the live preview has stepped aside, to spare a computer that can't keep up. */
export class PreviewPace {
  stepsAsideOnItsOwn = true
  #isSteppedAside = false
  #slowDecodes = 0

  get stepSec(): Seconds {
    return this.#isSteppedAside ? STEPPED_ASIDE_CHUNK_SIZE : MIN_CHUNK_SIZE
  }

  setSteppedAside(isSteppedAside: boolean): void {
    this.#isSteppedAside = isSteppedAside
    this.#slowDecodes = 0
  }

  /** Takes the audio that arrived during one decode. Returns true when the preview steps aside for it. */
  noteDecode(arrivedSec: Seconds): boolean {
    if (this.#isSteppedAside || !this.stepsAsideOnItsOwn) return false
    this.#slowDecodes = arrivedSec >= SLOW_DECODE_SEC ? this.#slowDecodes + 1 : 0
    this.#isSteppedAside = this.#slowDecodes >= SLOW_DECODES_IN_A_ROW
    return this.#isSteppedAside
  }
}

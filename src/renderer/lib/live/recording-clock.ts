import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'

const SAMPLES_PER_MS = 16
/** A level that changes at every frame would have the page drawn ten times a second, for hours. */
const LEVELS_SHOWN_EVERY_MS: Milliseconds = 200

/**
 * Counts the sound that was recorded, not the time that passed. So it stands still through a pause or a stalled capture
 * and always agrees with the WAV backup and the transcript. Points in time are `performance.now()`.
 */
export class RecordingClock {
  readonly recordingStartedAtMs = performance.now()
  lastPcmFrameAtMs = this.recordingStartedAtMs
  pcmFrameCount = 0
  #samples = 0

  addFrame(frame: Int16Array): void {
    this.#samples += frame.length
    this.pcmFrameCount++
    this.restartStall()
  }

  /** For the end of a pause, during which no frame was due. */
  restartStall(): void {
    this.lastPcmFrameAtMs = performance.now()
  }

  get recordedMs(): Milliseconds {
    return this.#samples / SAMPLES_PER_MS
  }

  /** In whole seconds, as it is shown. */
  get duration(): Seconds {
    return Math.floor(this.recordedMs / SECOND)
  }

  /** True for the frames after which the levels are published. A new second begins with one of them. */
  get areLevelsDue(): boolean {
    return this.recordedMs % LEVELS_SHOWN_EVERY_MS === 0
  }

  get elapsedMs(): Milliseconds {
    return Math.round(performance.now() - this.recordingStartedAtMs)
  }

  /** The time since the last frame. */
  get stallMs(): Milliseconds {
    return performance.now() - this.lastPcmFrameAtMs
  }
}

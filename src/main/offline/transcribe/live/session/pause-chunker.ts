import { SAMPLING_RATE } from '@node/speech/window-wav'
import { SECOND, type Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'

export const CHUNK_MIN_SECONDS: Seconds = 3
export const CHUNK_MAX_SECONDS: Seconds = 8
export const END_OF_UTTERANCE_SILENCE_MS = 800
/** About 36 dB under full scale: over room noise, under quiet speech. */
export const SILENCE_INT16_THRESHOLD = 500

export interface ChunkJob extends TimeSpan {
  pcm: Int16Array
  chunkIndex: number
}

/** Cuts a session's sound into chunks, at a pause where there is one. */
export class PauseChunker {
  #frames: Int16Array[] = []
  #consumedSamples = 0
  #bufferedSamples = 0
  /** The sample after the last loud one of the buffer. */
  #voiceEndSample: number | null = null
  #count = 0

  /** Returns the chunk that this frame completes, if any. */
  push(frame: Int16Array): ChunkJob | null {
    const lastVoiced = frame.findLastIndex((sample) => Math.abs(sample) >= SILENCE_INT16_THRESHOLD)
    if (lastVoiced >= 0) this.#voiceEndSample = this.#bufferedSamples + lastVoiced + 1
    this.#frames.push(frame)
    this.#bufferedSamples += frame.length

    const bufferedSec = this.#bufferedSamples / SAMPLING_RATE
    const silentSamples = this.#bufferedSamples - (this.#voiceEndSample ?? this.#bufferedSamples)
    const hasPaused = (silentSamples * SECOND) / SAMPLING_RATE >= END_OF_UTTERANCE_SILENCE_MS
    return bufferedSec >= CHUNK_MAX_SECONDS || (bufferedSec >= CHUNK_MIN_SECONDS && hasPaused) ? this.pop() : null
  }

  /** Whatever is buffered, however short. */
  pop(): ChunkJob | null {
    if (this.#bufferedSamples === 0) return null
    const pcm = new Int16Array(this.#bufferedSamples)
    let offset = 0
    for (const frame of this.#frames) {
      pcm.set(frame, offset)
      offset += frame.length
    }
    const start = this.#consumedSamples / SAMPLING_RATE
    this.#consumedSamples += pcm.length
    this.#frames = []
    this.#bufferedSamples = 0
    this.#voiceEndSample = null
    return { pcm, chunkIndex: this.#count++, start, end: this.#consumedSamples / SAMPLING_RATE }
  }
}

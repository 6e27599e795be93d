export const FEEDER_PROCESSOR = 'quorvel-pcm-feeder'

/** Pushes come in bursts, so this much is collected before any of it is played. */
const PREBUFFER_SECONDS = 0.03
const CAPACITY_SECONDS = 0.5
const QUIET = 0.001

/** Runs on the audio thread: holds pushed, interleaved samples until they are rendered. */
export class FeederQueue {
  readonly #ring: Float32Array
  readonly #prebuffer: number
  #written = 0
  #read = 0
  #isPlaying = false

  constructor(
    private readonly channels: number,
    sampleRate: number,
  ) {
    this.#ring = new Float32Array(Math.round(sampleRate * CAPACITY_SECONDS) * channels)
    this.#prebuffer = Math.round(sampleRate * PREBUFFER_SECONDS) * channels
  }

  /** When the queue is full, all but the newest sound is dropped: a delay that stayed would defeat the echo canceller. */
  push(samples: Float32Array): void {
    for (const sample of samples) this.#ring[this.#written++ % this.#ring.length] = sample
    if (this.#written - this.#read <= this.#ring.length) return
    this.#read = this.#written - (this.#written % this.channels) - this.#prebuffer
  }

  /** Fills one buffer for each channel, with silence where the queue runs dry. */
  render(outputs: Float32Array[]): void {
    // A page that was busy for a moment pushes all at once what it has held back. The surplus goes where nobody hears it.
    while (this.#written - this.#read > 2 * this.#prebuffer && this.#isQuiet()) this.#read += this.channels
    this.#isPlaying ||= this.#written - this.#read >= this.#prebuffer
    for (let frame = 0; frame < (outputs[0]?.length ?? 0); frame++) {
      this.#isPlaying &&= this.#written - this.#read >= this.channels
      for (const output of outputs) {
        output[frame] = this.#isPlaying ? (this.#ring[this.#read++ % this.#ring.length] ?? 0) : 0
      }
    }
  }

  #isQuiet(): boolean {
    for (let channel = 0; channel < this.channels; channel++) {
      if (Math.abs(this.#ring[(this.#read + channel) % this.#ring.length] ?? 0) > QUIET) return false
    }
    return true
  }
}

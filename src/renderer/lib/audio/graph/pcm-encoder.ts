import { PCM_FRAME_SAMPLES, PCM_SAMPLE_RATE } from '../capture-graph'
import { type FromPcmProcessor, GRAPH_SAMPLE_RATE, type ToPcmProcessor } from './pcm-protocol'

const DECIMATION = GRAPH_SAMPLE_RATE / PCM_SAMPLE_RATE
const TAPS = 127
const CENTRE = (TAPS - 1) / 2
/** Just below half of the output's rate. Whatever passed above that would fold back into the speech. */
const CUTOFF_HZ = 7400
const LOW_PASS = designLowPass()

/** Runs on the audio thread: turns the graph's sound into 16-bit frames at 16 kHz. A pause is exact to the sample. */
export class PcmEncoder {
  /** The latest input, written twice in a row so that the filter always reads one unbroken stretch. */
  readonly #history = new Float64Array(2 * TAPS)
  #historyAt = 0
  #phase = 0
  #frame = new Int16Array(PCM_FRAME_SAMPLES)
  #filled = 0
  #idleSamples = 0
  #isPaused = true

  constructor(private readonly post: (message: FromPcmProcessor, transfer?: Transferable[]) => void) {}

  onMessage(message: ToPcmProcessor): void {
    this.#isPaused = message.type === 'finish' || message.isPaused
    if (message.type !== 'finish') return
    if (this.#filled > 0) this.#postFrame()
    this.post({ type: 'finished' })
  }

  push(samples: Float32Array): void {
    if (this.#isPaused) {
      this.#countIdle(samples.length)
      return
    }
    for (const sample of samples) {
      const finite = Number.isFinite(sample) ? sample : 0
      this.#history[this.#historyAt] = finite
      this.#history[this.#historyAt + TAPS] = finite
      this.#historyAt = (this.#historyAt + 1) % TAPS
      this.#phase = (this.#phase + 1) % DECIMATION
      if (this.#phase === 0) this.#append(this.#filter())
    }
  }

  /** The same from both ends, so each coefficient serves two samples: this runs 16,000 times a second. */
  #filter(): number {
    const history = this.#history
    const first = this.#historyAt
    const last = first + TAPS - 1
    let sum = (LOW_PASS[CENTRE] ?? 0) * (history[first + CENTRE] ?? 0)
    for (let tap = 0; tap < CENTRE; tap++) {
      sum += (LOW_PASS[tap] ?? 0) * ((history[first + tap] ?? 0) + (history[last - tap] ?? 0))
    }
    return sum
  }

  #append(sample: number): void {
    this.#frame[this.#filled++] = Math.round(Math.max(-1, Math.min(1, sample)) * 32_767)
    if (this.#filled === PCM_FRAME_SAMPLES) this.#postFrame()
  }

  #postFrame(): void {
    const { buffer } = this.#frame
    this.post({ type: 'audio', buffer }, [buffer])
    this.#frame = new Int16Array(PCM_FRAME_SAMPLES)
    this.#filled = 0
  }

  #countIdle(count: number): void {
    this.#idleSamples += count
    if (this.#idleSamples < PCM_FRAME_SAMPLES * DECIMATION) return
    this.#idleSamples -= PCM_FRAME_SAMPLES * DECIMATION
    this.post({ type: 'idle' })
  }
}

/** A sinc under a Blackman window. */
function designLowPass(): Float64Array {
  const taps = Float64Array.from({ length: TAPS }, (_, tap) => {
    const angle = (2 * Math.PI * CUTOFF_HZ * (tap - CENTRE)) / GRAPH_SAMPLE_RATE
    const turn = (2 * Math.PI * tap) / (TAPS - 1)
    return (angle === 0 ? 1 : Math.sin(angle) / angle) * (0.42 - 0.5 * Math.cos(turn) + 0.08 * Math.cos(2 * turn))
  })
  const sum = taps.reduce((total, tap) => total + tap)
  return taps.map((tap) => tap / sum)
}

import { audioThread } from '../audio-thread'
import { QUANTUM } from '../echo/protocol'
import { PcmEncoder } from './pcm-encoder'
import { PCM_PROCESSOR } from './pcm-protocol'

const SILENCE = new Float32Array(QUANTUM)

audioThread.registerProcessor(
  PCM_PROCESSOR,
  class extends audioThread.AudioWorkletProcessor {
    readonly #encoder = new PcmEncoder((message, transfer = []) => this.port.postMessage(message, transfer))

    constructor() {
      super()
      this.port.onmessage = ({ data }) => this.#encoder.onMessage(data)
    }

    process(inputs: Float32Array[][]): boolean {
      // An input whose source has ended has no channels. The clock goes on, as the saved file does.
      this.#encoder.push(inputs[0]?.[0] ?? SILENCE)
      return true
    }
  },
)

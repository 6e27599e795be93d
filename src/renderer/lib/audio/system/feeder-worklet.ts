import { audioThread } from '../audio-thread'
import { FEEDER_PROCESSOR, FeederQueue } from './feeder-queue'

audioThread.registerProcessor(
  FEEDER_PROCESSOR,
  class extends audioThread.AudioWorkletProcessor {
    readonly #queue: FeederQueue

    constructor({ processorOptions }: { processorOptions: { channels: number } }) {
      super()
      this.#queue = new FeederQueue(processorOptions.channels, audioThread.sampleRate)
      this.port.onmessage = ({ data }) => this.#queue.push(data)
    }

    process(_inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
      this.#queue.render(outputs[0] ?? [])
      return true
    }
  },
)

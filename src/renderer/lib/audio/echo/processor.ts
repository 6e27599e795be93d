/** Runs on the audio thread: what the three echo cancellers have in common. Nothing here allocates per quantum. */

import { errorMessage } from '@shared/errors'
import { audioThread } from '../audio-thread'
import { AEC_PROCESSOR, type AecDiagnostics, type FromProcessor, QUANTUM, type ToProcessor } from './protocol'

export const DIAGNOSTICS_INTERVAL_SAMPLES = 240_000
const SILENCE = new Float32Array(QUANTUM)

export type Post = (message: FromProcessor) => void

export interface Quantum {
  microphone: Float32Array
  /** Undefined when the input has one channel. */
  reference: Float32Array | undefined
  cleanedOut: Float32Array
  referenceOut: Float32Array
  /** The audio thread's count of samples at the start of this quantum. */
  frame: number
}

export interface EchoProcessor {
  /** Fills both outputs. Returns how many samples of the microphone passed unprocessed. */
  process(quantum: Quantum): number
  onMessage(message: ToProcessor): void
  describe?(): Omit<AecDiagnostics, 'bypassRatio'>
}

/** Copies the input to the output. Returns the number of samples, all of them unprocessed. */
export function passThrough({ microphone, reference, cleanedOut, referenceOut }: Quantum): number {
  copyFinite(microphone, cleanedOut)
  copyFinite(reference ?? SILENCE, referenceOut)
  return microphone.length
}

export function copyFinite(from: Float32Array, to: Float32Array): void {
  for (let at = 0; at < to.length; at++) to[at] = finiteAt(from, at)
}

export function finiteAt(samples: Float32Array | undefined, at: number): number {
  const sample = samples?.[at] ?? 0
  return Number.isFinite(sample) ? sample : 0
}

/** Keeps the sound flowing whatever its processor does: after an exception it passes the input through for good. */
export class GuardedProcessor {
  readonly #quantum: Quantum = {
    microphone: SILENCE,
    reference: undefined,
    cleanedOut: SILENCE,
    referenceOut: SILENCE,
    frame: 0,
  }
  #hasFailed = false
  #reportsDiagnostics = false
  #samples = 0
  #bypassed = 0

  constructor(
    private readonly processor: EchoProcessor,
    private readonly post: Post,
  ) {}

  onMessage(message: ToProcessor): void {
    if (message.type === 'enable-diagnostics') this.#reportsDiagnostics = message.enabled
    else this.processor.onMessage(message)
  }

  process(input: readonly Float32Array[], output: readonly Float32Array[], frame: number): void {
    const quantum = this.#quantum
    if (!output[0] || !output[1]) return
    quantum.microphone = input[0] ?? SILENCE
    quantum.reference = input[1]
    quantum.cleanedOut = output[0]
    quantum.referenceOut = output[1]
    quantum.frame = frame
    const bypassed = this.#hasFailed ? passThrough(quantum) : this.#tryProcess(quantum)
    if (this.#reportsDiagnostics) this.#count(bypassed)
  }

  #tryProcess(quantum: Quantum): number {
    try {
      return this.processor.process(quantum)
    } catch (error) {
      this.#hasFailed = true
      this.post({ type: 'aec-fault', reason: 'exception', message: errorMessage(error), currentFrame: quantum.frame })
      return passThrough(quantum)
    }
  }

  #count(bypassed: number): void {
    this.#samples += QUANTUM
    this.#bypassed += bypassed
    if (this.#samples < DIAGNOSTICS_INTERVAL_SAMPLES) return
    this.post({ type: 'diagnostics', bypassRatio: this.#bypassed / this.#samples, ...this.processor.describe?.() })
    this.#samples = 0
    this.#bypassed = 0
  }
}

export function registerEchoProcessor<Options>(create: (post: Post, options: Options) => EchoProcessor): void {
  audioThread.registerProcessor(
    AEC_PROCESSOR,
    class extends audioThread.AudioWorkletProcessor {
      readonly #guarded: GuardedProcessor

      constructor({ processorOptions }: { processorOptions: Options }) {
        super()
        const post: Post = (message) => this.port.postMessage(message)
        this.#guarded = new GuardedProcessor(create(post, processorOptions), post)
        this.port.onmessage = ({ data }) => this.#guarded.onMessage(data)
      }

      process(inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
        if (inputs[0] && outputs[0]) this.#guarded.process(inputs[0], outputs[0], audioThread.currentFrame)
        return true
      }
    },
  )
}

import { copyFinite, type EchoProcessor, type Post, passThrough, type Quantum } from '../processor'
import { QUANTUM, type ToProcessor } from '../protocol'

export const FAULT_REPORT_INTERVAL = 240_000

/** The exports of nlms.as.ts. */
interface Filter {
  memory: WebAssembly.Memory
  microphone: WebAssembly.Global
  reference: WebAssembly.Global
  cleaned: WebAssembly.Global
  nonFiniteInputs: WebAssembly.Global
  filterResets: WebAssembly.Global
  cancel(): number
  reset(): void
}

/** The default echo canceller. */
export class AECProcessor implements EchoProcessor {
  readonly #filter: Filter
  readonly #microphone: Float32Array
  readonly #reference: Float32Array
  readonly #cleaned: Float32Array
  #reported = { nonFiniteInputs: 0, filterResets: 0, currentFrame: -FAULT_REPORT_INTERVAL }

  constructor(
    private readonly post: Post,
    module: WebAssembly.Module,
  ) {
    const filter = new WebAssembly.Instance(module).exports as unknown as Filter
    const samplesAt = (address: WebAssembly.Global) => new Float32Array(filter.memory.buffer, address.value, QUANTUM)
    this.#filter = filter
    this.#microphone = samplesAt(filter.microphone)
    this.#reference = samplesAt(filter.reference)
    this.#cleaned = samplesAt(filter.cleaned)
  }

  onMessage(message: ToProcessor): void {
    if (message.type === 'reset') this.#filter.reset()
  }

  process(quantum: Quantum): number {
    if (!quantum.reference) return passThrough(quantum)
    this.#microphone.set(quantum.microphone)
    this.#reference.set(quantum.reference)
    const bypassed = this.#filter.cancel()
    quantum.cleanedOut.set(this.#cleaned)
    copyFinite(quantum.reference, quantum.referenceOut)
    this.#maybeReportFaults(quantum.frame)
    return bypassed
  }

  #maybeReportFaults(currentFrame: number): void {
    if (currentFrame - this.#reported.currentFrame < FAULT_REPORT_INTERVAL) return
    const nonFiniteInputs = this.#filter.nonFiniteInputs.value
    const filterResets = this.#filter.filterResets.value
    const wasReset = filterResets !== this.#reported.filterResets
    if (!wasReset && nonFiniteInputs === this.#reported.nonFiniteInputs) return
    this.#reported = { nonFiniteInputs, filterResets, currentFrame }
    this.post({ type: 'aec-fault', reason: wasReset ? 'filter-reset' : 'non-finite-input', ...this.#reported })
  }
}

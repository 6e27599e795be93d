/*
 * Runs the MDF canceller inside the audio thread. The page posts the wasm bytes, which are
 * instantiated asynchronously while quanta keep passing through unchanged. Once the canceller is
 * set, the next quantum with a reference is cleaned. A failure is final: the microphone goes on
 * passing through and the page is told.
 */
import { errorMessage } from '@shared/errors'
import { copyFinite, type EchoProcessor, type Post, passThrough, type Quantum } from '../processor'
import type { ToProcessor } from '../protocol'
import { createMdfCanceller, type MdfCanceller } from './canceller'

type State = 'waiting-for-binary' | 'instantiating' | 'ready' | 'failed'

/** The audio thread can't fetch, so the page posts the module. The microphone passes through until it runs. */
export class MdfAECProcessor implements EchoProcessor {
  #state: State = 'waiting-for-binary'
  #canceller: MdfCanceller | undefined
  #warnings = 0

  constructor(private readonly post: Post) {
    this.#enter('waiting-for-binary')
  }

  onMessage(message: ToProcessor): void {
    if (message.type === 'reset') this.#canceller?.reset()
    // Only the first binary is taken; a repeated one, or one after a failure, is ignored.
    if (message.type === 'wasm-binary' && this.#state === 'waiting-for-binary') void this.#instantiate(message.bytes)
  }

  process(quantum: Quantum): number {
    // Without a reference there is nothing to cancel, so the canceller is not called.
    if (!this.#canceller || !quantum.reference) return passThrough(quantum)
    this.#canceller.cancel(quantum.microphone, quantum.reference, quantum.cleanedOut)
    copyFinite(quantum.reference, quantum.referenceOut)
    return 0
  }

  describe() {
    return { algorithm: 'speex-mdf', state: this.#state, warnings: this.#warnings } as const
  }

  async #instantiate(bytes: ArrayBuffer): Promise<void> {
    this.#enter('instantiating')
    try {
      // The field stays undefined until the await is over, so process never meets a half-built
      // canceller.
      this.#canceller = await createMdfCanceller(bytes, () => this.#warnings++)
      this.#enter('ready')
    } catch (error) {
      // Set directly and not through #enter, so that the log has one warning with the cause.
      this.#state = 'failed'
      console.warn(`[AEC mdf] state=failed error=${errorMessage(error)}`)
      // Also while diagnostics are off: the page has no other way to learn of it.
      this.post({ type: 'diagnostics', bypassRatio: 1, ...this.describe() })
    }
  }

  #enter(state: State): void {
    this.#state = state
    console.info(`[AEC mdf] state=${state}`)
  }
}

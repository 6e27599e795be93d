import { setImmediate } from 'node:timers/promises'
import { SECOND } from '@shared/time/durations'

/** After a fault such as a full disk. The piece that it hit starts over, which may cost much. */
const RETRY_MS = 30 * SECOND

/** Does what waits in the store, one piece after the other. What a restart interrupts is still in the store. */
export class SerialWork {
  readonly #stopped = new AbortController()
  #draining: Promise<void> = Promise.resolve()
  #retry: NodeJS.Timeout | undefined

  /** `name` is for the log. `doNext` returns false when nothing waits. */
  constructor(
    private readonly name: string,
    private readonly doNext: (signal: AbortSignal) => Promise<boolean>,
  ) {}

  /** May be called inside a transaction: the work starts after it. */
  resume(): void {
    this.#draining = this.#draining
      .then(() => this.#drain())
      .catch((error: unknown) => {
        console.error(`[Cloud] the ${this.name} have stopped for a while:`, error)
        clearTimeout(this.#retry)
        this.#retry = setTimeout(() => this.resume(), RETRY_MS).unref()
      })
  }

  async stop(): Promise<void> {
    this.#stopped.abort()
    await this.#draining
  }

  async #drain(): Promise<void> {
    const { signal } = this.#stopped
    await setImmediate()
    while (!signal.aborted && (await this.doNext(signal)));
  }
}

import { setImmediate } from 'node:timers/promises'

/** Does what waits in the store, one piece after the other. What a restart interrupts is still in the store. */
export class SerialWork {
  readonly #stopped = new AbortController()
  #draining: Promise<void> = Promise.resolve()

  /** `name` is for the log. `doNext` returns false when nothing waits. */
  constructor(
    private readonly name: string,
    private readonly doNext: (signal: AbortSignal) => Promise<boolean>,
  ) {}

  /** May be called inside a transaction: the work starts after it. */
  resume(): void {
    this.#draining = this.#draining
      .then(() => this.#drain())
      .catch((error: unknown) => console.error(`[Cloud] the ${this.name} have stopped:`, error))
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

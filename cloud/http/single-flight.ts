/** A request that is repeated while the first is still at work gets the result of the first. */
export class SingleFlight<Result> {
  readonly #running = new Map<string, Promise<Result>>()

  run(key: string, work: () => Promise<Result>): Promise<Result> {
    const result = this.#running.get(key) ?? work().finally(() => this.#running.delete(key))
    this.#running.set(key, result)
    return result
  }

  /** Resolves once nothing runs under that key, however it ended. */
  async settled(key: string): Promise<void> {
    await this.#running.get(key)?.catch(() => {})
  }
}

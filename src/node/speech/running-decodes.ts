import { cancelledError } from '@shared/errors'

/** The decodes that an engine has in flight, for its `cancel`. */
export class RunningDecodes {
  readonly #running = new Set<AbortController>()

  /** After `cancel` it rejects at once with the code `CANCELLED`, whatever `decode` is waiting for. */
  async run<Result>(decode: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const controller = new AbortController()
    const { signal } = controller
    const cancelled = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
    this.#running.add(controller)
    try {
      return await Promise.race([cancelled, decode(signal)])
    } finally {
      this.#running.delete(controller)
    }
  }

  /** Returns whether one was running. */
  cancel(): boolean {
    for (const controller of this.#running) controller.abort(cancelledError())
    return this.#running.size > 0
  }
}

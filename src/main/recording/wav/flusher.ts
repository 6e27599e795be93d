import { createLogger } from '@node/log'

const log = createLogger('Recording')

/** Leaves the disk the rest of the one second that a power loss may cost. */
export const FLUSH_INTERVAL_MS = 400

/** Gets written data from the system's cache onto the disk soon after each write, one flush at a time. */
export class Flusher {
  #timer: NodeJS.Timeout | undefined
  #lastFlush = Promise.resolve()
  #isQueued = false
  #hasWarned = false

  constructor(private readonly flush: () => Promise<void>) {}

  schedule(): void {
    this.#timer ??= setTimeout(() => void this.flushNow(), FLUSH_INTERVAL_MS)
  }

  /** Resolves when all that was written before the call has been flushed. Never rejects. */
  flushNow(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    if (this.#isQueued) return this.#lastFlush
    this.#isQueued = true
    this.#lastFlush = this.#lastFlush.then(() => {
      this.#isQueued = false
      return this.flush().catch((error) => this.#warnOnce(error))
    })
    return this.#lastFlush
  }

  #warnOnce(error: unknown): void {
    if (!this.#hasWarned) log.warn('main: a recording could not be flushed (first this session):', error)
    this.#hasWarned = true
  }
}

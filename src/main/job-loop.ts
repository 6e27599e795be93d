import { type Milliseconds, SECOND } from '@shared/time/durations'
import { runInBackground } from './background'

/** After a fault such as a full disk, which kept even the next job from being read. */
const RETRY_MS = 5 * SECOND

/**
 * Works on a queue in the background, one job at a time, whenever it is woken. `work` takes the next job, does it and
 * stores how it ended, and returns true when there may be another. Its signal fires when the job is cancelled, and at quit.
 */
export class JobLoop {
  #running: Promise<void> | null = null
  /** What has to wait for the end of `#running`. */
  #following: Promise<void> | null = null
  #job = new AbortController()
  #nextLook: { at: number; timer: NodeJS.Timeout } | null = null
  #isStopped = false

  constructor(
    private readonly label: string,
    private readonly work: (signal: AbortSignal) => Promise<boolean> | Promise<void>,
  ) {}

  /** True from the quit on. A job that ends then stays in its row as it is, for the next start. */
  get isStopped(): boolean {
    return this.#isStopped
  }

  /** Call it when something was queued, or may go on. Of several wakes ahead, the earliest counts. */
  wake(delayMs: Milliseconds = 0): void {
    const at = performance.now() + delayMs
    if (this.#isStopped || (this.#nextLook && this.#nextLook.at <= at)) return
    clearTimeout(this.#nextLook?.timer)
    const look = () => {
      this.#nextLook = null
      runInBackground(this.label, () => this.runNow())
    }
    this.#nextLook = { at, timer: setTimeout(look, delayMs).unref() }
  }

  /** Calls `work`, after a call that runs already: that one may have looked at the queue too early. */
  runNow(): Promise<void> {
    if (this.#isStopped) return Promise.resolve()
    if (this.#running) {
      this.#following ??= this.#running.catch(() => {}).then(() => this.runNow())
      return this.#following
    }
    this.#following = null
    this.#running = this.#run()
    return this.#running
  }

  /** The running job may take a moment to end after that. */
  get isCancelled(): boolean {
    return this.#job.signal.aborted
  }

  cancelRunning(reason?: Error): void {
    this.#job.abort(reason)
  }

  /** At quit. Resolves when the running job has returned. */
  async stop(): Promise<void> {
    this.#isStopped = true
    clearTimeout(this.#nextLook?.timer)
    this.#job.abort(new Error('The application is quitting'))
    await this.#running?.catch(() => {})
  }

  async #run(): Promise<void> {
    const job = new AbortController()
    this.#job = job
    try {
      // Whoever else hears of the event that woke the loop has dealt with it by then.
      await Promise.resolve()
      if (!this.#isStopped && (await this.work(job.signal))) this.wake()
    } catch (error) {
      this.wake(RETRY_MS)
      throw error
    } finally {
      this.#running = null
    }
  }
}

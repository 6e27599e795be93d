import { type Milliseconds, SECOND } from '@shared/time/durations'
import { runInBackground } from './background'

/** After a fault such as a full disk, which kept even the next job from being read. */
const RETRY_MS = 5 * SECOND

/**
 * Works on a queue in the background, one job at a time, whenever it is woken. `work` takes the next job, does it and
 * stores how it ended, and returns whether there may be another. Its signal fires when the job is cancelled, and at quit.
 */
export class JobLoop {
  #running: Promise<void> | null = null
  #job = new AbortController()
  #nextLook: { at: number; timer: NodeJS.Timeout } | null = null
  #isWoken = false
  #isStopped = false

  constructor(
    private readonly label: string,
    private readonly work: (signal: AbortSignal) => Promise<boolean>,
  ) {}

  /** True from the quit on. A job that ends then stays in its row as it is, for the next start. */
  get isStopped(): boolean {
    return this.#isStopped
  }

  /** Call it when something was queued, or may go on. Of several wakes ahead, the earliest counts. */
  wake(delayMs: Milliseconds = 0): void {
    const at = Date.now() + delayMs
    if (this.#isStopped || (this.#nextLook && this.#nextLook.at <= at)) return
    clearTimeout(this.#nextLook?.timer)
    const look = () => {
      this.#nextLook = null
      this.#isWoken = true
      runInBackground(this.label, () => this.runNow())
    }
    this.#nextLook = { at, timer: setTimeout(look, delayMs).unref() }
  }

  /** Resolves when nothing is left to do. Joins the work that runs already. */
  runNow(): Promise<void> {
    if (this.#isStopped) return Promise.resolve()
    this.#running ??= this.#run()
    return this.#running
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
    // Whoever else hears of the event that woke the loop has dealt with it by then.
    await Promise.resolve()
    try {
      let mayGoOn = true
      while (!this.#isStopped && (mayGoOn || this.#isWoken)) {
        this.#isWoken = false
        this.#job = new AbortController()
        mayGoOn = await this.work(this.#job.signal)
      }
    } catch (error) {
      this.wake(RETRY_MS)
      throw error
    } finally {
      // In the same step as the last look at `#isWoken`, so that no wake comes too late for both.
      this.#running = null
    }
  }
}

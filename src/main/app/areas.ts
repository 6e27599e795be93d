import { runInBackground } from '@main/background'
import { isQuitting, type Service, type Stop } from '@main/lifecycle'
import { createLogger } from '@node/log'
import { Emitter } from '@shared/events'
import { SECOND } from '@shared/time/durations'

const log = createLogger('Main')

const STOP_TIMEOUT_MS = 5 * SECOND
/** Once the stops together have taken this long, each remaining one gets only the short timeout. */
const QUIT_TIMEOUT_MS = 10 * SECOND
const SHORT_STOP_TIMEOUT_MS = 250

const NOT_STARTED = Symbol('not started')

type NotStarted = typeof NOT_STARTED
// biome-ignore lint/suspicious/noConfusingVoidType: an area that only serves calls has nothing to return
type Started = Service | Stop | void

/** The running areas of the main process, in the order in which they started. */
export class Areas extends Emitter<{ failed: [name: string, error: unknown] }> {
  readonly #running: { name: string; service: Service }[] = []

  /**
   * Calls an area's `start…` with `needs`, and returns its service for the `needs` of later areas. An area that throws
   * is logged and left out, and so is every area that needs it. The others start all the same.
   */
  start<Result extends Started>(name: string, start: () => Result): Result | NotStarted
  start<Result extends Started, Needs extends object>(
    name: string,
    start: (needs: Needs) => Result,
    needs: NoInfer<{ [Name in keyof Needs]: Needs[Name] | NotStarted }>,
  ): Result | NotStarted
  start(name: string, start: (needs: object) => Started, needs: object = {}): Started | NotStarted {
    try {
      const missing = Object.entries(needs).find(([, need]) => need === NOT_STARTED)
      if (missing) throw new Error(`It needs ${missing[0]}, which did not start`)
      const started = start(needs)
      if (started) this.add(name, started)
      return started
    } catch (error) {
      log.error(`${name} could not be started:`, error)
      this.emit('failed', name, error)
      return NOT_STARTED
    }
  }

  /** For an area that the caller has started itself. */
  add(name: string, started: Service | Stop): void {
    this.#running.push({ name, service: typeof started === 'function' ? { stop: started } : started })
  }

  runAfterStartUp(): void {
    if (isQuitting()) return
    for (const { name, service } of this.#running) {
      runInBackground(`[Main] the work of ${name} after start-up`, () => service.afterStartUp?.())
    }
  }

  /** Stops the areas one after the other, the last one first. A stop that throws or hangs is logged and passed over. */
  async stop(): Promise<void> {
    const deadline = performance.now() + QUIT_TIMEOUT_MS
    for (const { name, service } of this.#running.splice(0).reverse()) {
      const timeoutMs = Math.max(SHORT_STOP_TIMEOUT_MS, Math.min(STOP_TIMEOUT_MS, deadline - performance.now()))
      await stopWithin(service, timeoutMs).catch((error: unknown) => log.warn(`${name} did not stop in order:`, error))
    }
  }
}

async function stopWithin(service: Service, timeoutMs: number): Promise<void> {
  let timer: NodeJS.Timeout | undefined
  const timeout = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(`It took over ${Math.round(timeoutMs)} ms`)), timeoutMs)
  })
  try {
    await Promise.race([service.stop?.(), timeout])
  } finally {
    clearTimeout(timer)
  }
}

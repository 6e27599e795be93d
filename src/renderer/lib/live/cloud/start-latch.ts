import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { deferred } from '@shared/deferred'
import { SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'

export const STOP_WAITS_FOR_START_MS = 15 * SECOND

/** Lets a Stop wait for the start that is in flight, for a limited time. */
export class StartLatch {
  #startSettled: Promise<void> | null = null
  #stopGaveUpOnStart = false

  get startInFlight(): boolean {
    return this.#startSettled !== null
  }

  /** `unowned`: a Stop gave up waiting, so nobody will stop what this start has produced. */
  async run(start: () => Promise<void>): Promise<'owned' | 'unowned'> {
    const settled = deferred()
    this.#stopGaveUpOnStart = false
    this.#startSettled = settled.promise
    try {
      await start()
    } finally {
      this.#startSettled = null
      settled.resolve()
    }
    return this.#stopGaveUpOnStart ? 'unowned' : 'owned'
  }

  /** False when the start takes too long. */
  async waitForStart(): Promise<boolean> {
    if (!this.#startSettled || (await settlesWithin(this.#startSettled, STOP_WAITS_FOR_START_MS))) return true
    console.warn('[Recording] Stop gave up waiting for a start in flight')
    recordingBreadcrumb('stop_gave_up_on_start', { waitedMs: STOP_WAITS_FOR_START_MS }, 'warning')
    this.#stopGaveUpOnStart = true
    return false
  }
}

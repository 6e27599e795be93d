/** What the queues share: one pass at a time, and none while nothing can be sent. */
import { CloudError } from '@main/cloud/client'
import { onOutboundEnqueued } from '@main/cloud/enqueued'
import { isCloudReachable, pingHealth } from '@main/cloud/reachability'
import { getDatabase, isDatabaseClosed, isDatabaseUnavailable } from '@main/database/connection'
import type { Db } from '@main/database/statements'
import { JobLoop } from '@main/job-loop'
import { combineStops, type Stop } from '@main/lifecycle'
import { getCurrentAccessToken, getCurrentUserId } from '@main/session'
import { AppError, errorCode } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { MINUTE, type Milliseconds } from '@shared/time/durations'
import { onSyncDue } from '../schedule'

/** For all chats of an account at once, over a slow line. */
export const BATCH_TIMEOUT_MS = 2 * MINUTE

export interface Sender {
  db: Db
  userId: UserId
  /** Fires at the quit. */
  signal: AbortSignal
}

export class CloudPass {
  readonly #label: string
  readonly #work: (sender: Sender) => Promise<void>
  readonly #loop: JobLoop
  #unsubscribe: Stop = () => {}
  #refusedToken: string | null = null

  constructor(label: string, work: (sender: Sender) => Promise<void>) {
    this.#label = label
    this.#work = work
    this.#loop = new JobLoop(label, async (signal) => {
      await this.#run(signal)
      return false
    })
  }

  start(intervalMs?: Milliseconds): void {
    this.#unsubscribe = onSyncDue(this.#label, () => this.runOnce(), intervalMs)
  }

  /** Also runs as soon as something is queued. */
  startForQueue(): void {
    this.start()
    this.#unsubscribe = combineStops(
      this.#unsubscribe,
      onOutboundEnqueued(() => this.wake()),
    )
  }

  async stop(): Promise<void> {
    this.#unsubscribe()
    await this.#loop.stop()
  }

  /** There is something new. */
  wake(): void {
    this.#loop.wake()
  }

  /** After a pass that runs already. Rejects only for a fault of this program. */
  runOnce(): Promise<void> {
    return this.#loop.runNow()
  }

  async #run(signal: AbortSignal): Promise<void> {
    const [userId, token] = [getCurrentUserId(), getCurrentAccessToken()]
    if (!userId || !token || token === this.#refusedToken || !isCloudReachable()) return
    if (isDatabaseClosed() || isDatabaseUnavailable()) return
    try {
      await this.#work({ db: getDatabase(), userId, signal })
    } catch (error) {
      if (!endsPass(error, signal)) throw error
      if (isTokenRefused(error)) this.#refusedToken = token
    }
  }
}

/** Thrown to end a pass: nobody would hear of anything else either. */
class Unreachable extends AppError {
  constructor() {
    super('UNREACHABLE', 'The cloud service does not answer')
  }
}

/** Whether the failure says nothing about what was sent: nothing can be sent now. */
export function endsPass(error: unknown, signal: AbortSignal): boolean {
  const isSignedOut = ['NO_USER', 'USER_CHANGED'].includes(String(errorCode(error)))
  return signal.aborted || isSignedOut || isTokenRefused(error) || error instanceof Unreachable
}

/** To be called after a request without an answer, which the next one may get. Rejects when it will not. */
export async function assertReachableAfter(error: unknown): Promise<void> {
  if (error instanceof CloudError && error.status === 0 && !(await pingHealth())) throw new Unreachable()
}

export function isTokenRefused(error: unknown): boolean {
  return error instanceof CloudError && error.status === 401
}

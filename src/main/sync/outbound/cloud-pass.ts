/** What the queues share: one pass at a time, and none while nothing can be sent. */
import { runInBackground } from '@main/background'
import { CloudError } from '@main/cloud/client'
import { onOutboundEnqueued } from '@main/cloud/enqueued'
import { isCloudReachable, pingHealth } from '@main/cloud/reachability'
import { getDatabase, isDatabaseClosed, isDatabaseUnavailable } from '@main/database/connection'
import type { Db } from '@main/database/statements'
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
  readonly #stopping = new AbortController()
  #running: Promise<void> | null = null
  #isWoken = false
  #refusedToken: string | null = null

  constructor(label: string, work: (sender: Sender) => Promise<void>) {
    this.#label = label
    this.#work = work
  }

  start(intervalMs?: Milliseconds): void {
    const stop = onSyncDue(this.#label, () => this.runOnce(), intervalMs)
    this.#stopping.signal.addEventListener('abort', stop)
  }

  /** Also runs as soon as something is queued. */
  startForQueue(): void {
    this.start()
    this.#stopping.signal.addEventListener(
      'abort',
      onOutboundEnqueued(() => this.wake()),
    )
  }

  async stop(): Promise<void> {
    this.#stopping.abort(new Error('The application is quitting'))
    await this.#running
  }

  /** There is something new: a pass that runs already is followed by another. */
  wake(): void {
    this.#isWoken = this.#running !== null
    runInBackground(this.#label, () => this.runOnce())
  }

  /** Joins a pass that runs already. Rejects only for a fault of this program. */
  runOnce(): Promise<void> {
    this.#running ??= this.#run().finally(() => {
      this.#running = null
      if (!this.#isWoken) return
      this.#isWoken = false
      this.wake()
    })
    return this.#running
  }

  async #run(): Promise<void> {
    // Whoever else listens for a sign-in has heard of it by then.
    await Promise.resolve()
    const [userId, token] = [getCurrentUserId(), getCurrentAccessToken()]
    if (!userId || !token || token === this.#refusedToken || !isCloudReachable()) return
    const { signal } = this.#stopping
    if (signal.aborted || isDatabaseClosed() || isDatabaseUnavailable()) return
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

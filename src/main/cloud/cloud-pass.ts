/** The loop behind what is sent to the cloud, or read there, in the background. */
import { runInBackground } from '@main/background'
import { getDatabase, isDatabaseClosed, isDatabaseUnavailable } from '@main/database/connection'
import type { Db } from '@main/database/statements'
import { JobLoop } from '@main/job-loop'
import { combineStops, type Stop } from '@main/lifecycle'
import {
  getCurrentAccessToken,
  getCurrentUserId,
  isSignedOut,
  onAccessTokenChanged,
  onUserChanged,
} from '@main/session'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { CloudError } from './client'
import { onOutboundEnqueued } from './enqueued'
import { isCloudReachable, onReachabilityChanged, pingHealth } from './reachability'
import { StorageError } from './storage'

const POLL_INTERVAL_MS = 10 * SECOND

export interface Sender {
  db: Db
  userId: UserId
  /** Fires at the quit. */
  signal: AbortSignal
}

/**
 * Calls `work` for the signed-in user, one pass at a time. When nothing else can be sent now, `work` rejects with the error
 * that told it, which ends the pass quietly. After a refused token there is no other pass until the next one.
 */
export class CloudPass {
  readonly #loop: JobLoop
  #unsubscribe: Stop = () => {}
  #refusedToken: string | null = null

  constructor(
    private readonly label: string,
    private readonly work: (sender: Sender) => Promise<void>,
  ) {
    this.#loop = new JobLoop(label, (signal) => this.#run(signal))
  }

  /** From now on it runs at each interval, and at once when the cloud answers again or somebody has signed in. */
  start(intervalMs = POLL_INTERVAL_MS): void {
    const run = () => runInBackground(this.label, () => this.runOnce())
    const timer = setInterval(run, intervalMs).unref()
    this.#unsubscribe = combineStops(
      onReachabilityChanged((isReachable) => isReachable && run()),
      onAccessTokenChanged(run),
      () => clearInterval(timer),
    )
  }

  /** For rounds that are far between: the token may come before the user that it belongs to, and the next is not soon. */
  startRounds(intervalMs: Milliseconds): void {
    this.start(intervalMs)
    this.#unsubscribe = combineStops(
      this.#unsubscribe,
      onUserChanged(() => this.wake()),
    )
    this.wake()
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

  wake(): void {
    this.#loop.wake()
  }

  /** Begins after a pass that runs already. Rejects only for a fault of this program. */
  runOnce(): Promise<void> {
    return this.#loop.runNow()
  }

  async #run(signal: AbortSignal): Promise<void> {
    const [userId, token] = [getCurrentUserId(), getCurrentAccessToken()]
    if (!userId || !token || token === this.#refusedToken) return
    if (isDatabaseClosed() || isDatabaseUnavailable()) return
    try {
      await this.work({ db: getDatabase(), userId, signal })
    } catch (error) {
      if (!endsPass(error, signal)) throw error
      if (isTokenRefused(error)) this.#refusedToken = token
    }
  }
}

class Unreachable extends AppError {
  constructor() {
    super('UNREACHABLE', 'The cloud service does not answer')
  }
}

/** Whether the failure says nothing about what was sent: nothing can be sent now. */
export function endsPass(error: unknown, signal: AbortSignal): boolean {
  return signal.aborted || isSignedOut(error) || isTokenRefused(error) || error instanceof Unreachable
}

/** To be called before the first request of a pass. Rejects when the service does not answer now either. */
export async function assertReachable(): Promise<void> {
  if (!isCloudReachable() && !(await pingHealth())) throw new Unreachable()
}

/** To be called after a failure. Rejects when nothing else can be sent now either. */
export async function assertPassGoesOn(error: unknown, signal: AbortSignal): Promise<void> {
  if (endsPass(error, signal)) throw error
  if (isUnreachable(error) && !(await pingHealth())) throw new Unreachable()
}

/** Without an answer nobody knows whether the request arrived. */
export function isUnreachable(error: unknown): error is CloudError | StorageError {
  return (error instanceof CloudError || error instanceof StorageError) && error.status === 0
}

function isTokenRefused(error: unknown): boolean {
  return error instanceof CloudError && error.status === 401
}

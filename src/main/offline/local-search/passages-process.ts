import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { getOwnFolder } from '@main/files/own-folders'
import { getCurrentUserId } from '@main/session'
import { startWorker, type WorkerOptions, type WorkerProcess } from '@node/processes/worker'
import type { WorkerProtocol } from '@node/processes/worker-protocol'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'
import { DATABASE_VARIABLE, type PassagesWork, passagesWorker, TRANSCRIPTS_VARIABLE } from './passages-protocol'

type Messages = typeof passagesWorker extends WorkerProtocol<infer Request, infer Reply> ? [Request, Reply] : never

const TIMEOUT_MS = MINUTE
/** Somebody who searched may search again. */
const IDLE_AFTER_SEARCH_MS = 2 * MINUTE
const IDLE_AFTER_REFRESH_MS = 5 * SECOND

/** Runs the worker while there is work for it, and a little longer. */
export class PassagesProcess {
  #worker: WorkerProcess<Messages[0], Messages[1]> | null = null
  #lastId = 0
  #running = 0
  #keptUntil = 0
  #idleTimer: NodeJS.Timeout | undefined
  #refresh: { at: number; timer: NodeJS.Timeout } | null = null
  #isStopped = false

  constructor(private readonly options: WorkerOptions = {}) {}

  async run<Result>(work: PassagesWork): Promise<Result> {
    if (this.#isStopped) throw new AppError('CANCELLED', 'The application is quitting')
    const id = ++this.#lastId
    const isRefresh = work.do === 'refresh'
    clearTimeout(this.#idleTimer)
    this.#running++
    try {
      if (!this.#worker?.isRunning) this.#worker = startPassagesWorker(this.options)
      const { result, error } = await this.#worker.ask({ id, work }, (reply) => (reply.id === id ? reply : undefined), {
        timeoutMs: isRefresh ? null : TIMEOUT_MS,
      })
      if (error !== undefined) throw new Error(error)
      return result as Result
    } finally {
      this.#running--
      const idleMs = isRefresh ? IDLE_AFTER_REFRESH_MS : IDLE_AFTER_SEARCH_MS
      this.#keptUntil = Math.max(this.#keptUntil, performance.now() + idleMs)
      if (this.#running === 0) this.#endWhenIdle()
    }
  }

  /** Of several calls the earliest counts. */
  refreshSoon(delayMs: Milliseconds): void {
    const at = performance.now() + delayMs
    if (this.#isStopped || (this.#refresh && this.#refresh.at <= at)) return
    clearTimeout(this.#refresh?.timer)
    const refresh = () => {
      this.#refresh = null
      const userId = getCurrentUserId()
      if (userId) runInBackground('[LocalAsk] reading the recordings', () => this.#refreshFor(userId))
    }
    this.#refresh = { at, timer: setTimeout(refresh, delayMs).unref() }
  }

  async stop(): Promise<void> {
    this.#isStopped = true
    clearTimeout(this.#refresh?.timer)
    clearTimeout(this.#idleTimer)
    await this.#worker?.stop()
  }

  /** The next start goes on where a quit cut it off. */
  #refreshFor(userId: UserId): Promise<void> {
    return this.run<void>({ do: 'refresh', userId }).catch((error: unknown) => {
      if (!this.#isStopped) throw error
    })
  }

  #endWhenIdle(): void {
    const end = () => {
      void this.#worker?.stop()
      this.#worker = null
    }
    this.#idleTimer = setTimeout(end, this.#keptUntil - performance.now()).unref()
  }
}

function startPassagesWorker(options: WorkerOptions) {
  const env = { [DATABASE_VARIABLE]: getDatabase().name, [TRANSCRIPTS_VARIABLE]: getOwnFolder('offline-staging') }
  return startWorker(passagesWorker, { ...options, env })
}

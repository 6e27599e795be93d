/** The one way to run our own code in a child process, where a native crash or hang can't reach the application. */
import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { startTimeLimit, type TimeLimit } from '@node/waiting'
import { AppError, errorMessage } from '@shared/errors'
import { Emitter, type Listenable } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import { attachBoundedChildLogDrain } from './child-log'
import { trackChild } from './children'
import { WORKER_BOOTED, type WorkerProtocol } from './worker-protocol'

export interface WorkerOptions {
  /** How long it may take until the worker listens. */
  startupTimeoutMs?: number
  /** Added to this process's environment. */
  env?: NodeJS.ProcessEnv
  /** Another program than `workerPath(protocol.name)`. */
  path?: string
}

interface WaitOptions {
  /** Null only where something else bounds the wait. */
  timeoutMs: number | null
  signal?: AbortSignal
}

/** A native crash has no exit code, only a signal. */
export interface WorkerExit {
  exitCode: number | null
  signal: NodeJS.Signals | null
}

export class WorkerExitError extends AppError {
  override name = 'WorkerExitError'

  constructor(
    workerName: string,
    readonly exit: WorkerExit,
  ) {
    super('WORKER_EXITED', `${workerName} exited with code ${exit.exitCode ?? exit.signal}`)
  }
}

type WorkerEvents<Reply> = { message: [reply: Reply]; exit: [exit: WorkerExit] }

const STARTUP_TIMEOUT_MS = 30 * SECOND
const GRACE_MS = 2 * SECOND

/** The build puts every `<name>.worker.ts` there. Unit tests run from the sources, and name their own build of them. */
export function workerPath(name: string): string {
  const folder =
    typeof __WORKERS_DIR__ === 'string' ? __WORKERS_DIR__ : join(fileURLToPath(import.meta.url), '../../workers')
  return join(folder, `${name}.worker.js`)
}

/** Returns at once; requests can be posted right away. The worker ends at quit, and with this process at the latest. */
export function startWorker<Request, Reply>(
  protocol: WorkerProtocol<Request, Reply>,
  options: WorkerOptions = {},
): WorkerProcess<Request, Reply> {
  return new WorkerProcess(protocol, options)
}

export class WorkerProcess<Request, Reply> {
  /** Never rejects. Every message of the worker has been delivered by then. */
  readonly exited: Promise<WorkerExit>
  readonly #events = new Emitter<WorkerEvents<Reply>>()
  readonly on: Listenable<WorkerEvents<Reply>>['on'] = (name, listener) => this.#events.on(name, listener)
  readonly #child: ChildProcess
  readonly #startupLimit: TimeLimit
  /** Requests wait here until the worker listens. */
  #unsent: Request[] | null = []
  #exit: WorkerExit | null = null
  /** Why we ended it. */
  #failure: AppError | null = null

  constructor(
    private readonly protocol: WorkerProtocol<Request, Reply>,
    { path = workerPath(protocol.name), env, startupTimeoutMs = STARTUP_TIMEOUT_MS }: WorkerOptions,
  ) {
    this.#child = spawn(process.execPath, [path], {
      env: { ...process.env, ...env },
      serialization: 'advanced',
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      // Out of reach of Ctrl+C in the terminal, which asks us to quit and may be answered with Cancel.
      detached: process.platform !== 'win32',
      windowsHide: true,
    })
    this.#startupLimit = startTimeLimit(startupTimeoutMs, () =>
      this.#fail('WORKER_START_FAILED', `did not start within ${startupTimeoutMs} ms`),
    )
    this.exited = new Promise((resolve) => this.#events.once('exit', resolve))
    attachBoundedChildLogDrain(this.#child, protocol.name)
    trackChild(this.#child, () => void this.kill())
    this.#child
      .on('message', (message) => this.#receive(message))
      .on('error', (error) => this.#fail('WORKER_START_FAILED', `could not start: ${errorMessage(error)}`))
      .on('close', (exitCode, signal) => {
        this.#startupLimit.stop()
        this.#exit = { exitCode, signal }
        this.#events.emit('exit', this.#exit)
      })
  }

  get pid(): number | undefined {
    return this.#child.pid
  }

  get isRunning(): boolean {
    return !this.#exit && !this.#failure
  }

  /** A request to a worker that has ended is dropped; waiting for its reply rejects. */
  post(request: Request): void {
    if (this.#unsent) this.#unsent.push(request)
    else if (this.#child.connected) this.#child.send(request as object, () => {})
  }

  /**
   * Resolves with the first value other than `undefined` that `pick` returns for a reply, and rejects with what `pick`
   * throws. Also rejects with `TIMEOUT` or `CANCELLED`, which leave the worker running, and when the worker ends:
   * `WorkerExitError`, `WORKER_START_FAILED`, `WORKER_BAD_MESSAGE`, or `CANCELLED` after `stop`, `kill` or a quit.
   */
  waitFor<Result>(pick: (reply: Reply) => Result | undefined, { timeoutMs, signal }: WaitOptions): Promise<Result> {
    const { name } = this.protocol
    const cleanUps: (() => void)[] = []
    const result = new Promise<Result>((resolve, reject) => {
      const onExit = (exit: WorkerExit) => reject(this.#failure ?? new WorkerExitError(name, exit))
      const onAbort = () => reject(new AppError('CANCELLED', `${name} was cancelled`))
      const onMessage = (reply: Reply) => {
        try {
          const picked = pick(reply)
          if (picked !== undefined) resolve(picked)
        } catch (error) {
          reject(error)
        }
      }
      if (signal?.aborted) return onAbort()
      if (this.#exit) return onExit(this.#exit)

      signal?.addEventListener('abort', onAbort)
      cleanUps.push(this.on('message', onMessage), this.on('exit', onExit), () =>
        signal?.removeEventListener('abort', onAbort),
      )
      if (timeoutMs === null) return
      const limit = startTimeLimit(timeoutMs, () =>
        reject(new AppError('TIMEOUT', `${name} did not reply within ${timeoutMs} ms`)),
      )
      cleanUps.push(limit.stop)
    })
    return result.finally(() => {
      for (const cleanUp of cleanUps) cleanUp()
    })
  }

  /** `post`, then `waitFor`. */
  ask<Result>(request: Request, pick: (reply: Reply) => Result | undefined, options: WaitOptions): Promise<Result> {
    if (!options.signal?.aborted) this.post(request)
    return this.waitFor(pick, options)
  }

  /** Asks the worker to end, and kills it when it has not after `graceMs`. */
  async stop(graceMs = GRACE_MS): Promise<void> {
    this.#end('SIGTERM')
    const timer = setTimeout(() => this.#end('SIGKILL'), graceMs)
    await this.exited
    clearTimeout(timer)
  }

  async kill(): Promise<void> {
    this.#end('SIGKILL')
    await this.exited
  }

  #receive(message: unknown): void {
    if (message === WORKER_BOOTED) {
      this.#startupLimit.stop()
      const unsent = this.#unsent ?? []
      this.#unsent = null
      for (const request of unsent) this.post(request)
      return
    }
    const reply = this.protocol.replies.safeParse(message)
    if (reply.success) this.#events.emit('message', reply.data)
    else this.#fail('WORKER_BAD_MESSAGE', `sent an invalid message: ${reply.error.message}`)
  }

  #fail(code: string, what: string): void {
    this.#end('SIGKILL', new AppError(code, `${this.protocol.name} ${what}`))
  }

  #end(signal: NodeJS.Signals, reason = new AppError('CANCELLED', `${this.protocol.name} was stopped`)): void {
    if (this.#exit) return
    this.#failure ??= reason
    this.#child.kill(signal)
  }
}

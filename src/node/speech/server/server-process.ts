import { setTimeout as sleep } from 'node:timers/promises'
import type { runProgram } from '@node/processes/run'
import { errorCode, errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import { WarmServerStartError } from './errors'
import { isHealthy, type ServerAddress } from './requests'

const OUTPUT_TAIL_CHARS = 8000
const KILL_GRACE_MS = 2 * SECOND
const HEALTH_GATE_TIMEOUT_MS = 30 * SECOND

const BANNER_CHARS = 64_000
const HEALTH_POLL_MS = 50

export interface ServerExit {
  code: number | null
  signal: string | null
}

export function describeExit({ code, signal }: ServerExit): string {
  return `code=${code}, signal=${signal}`
}

function appendRollingTail(tail: string, text: string): string {
  return (tail + text).slice(-OUTPUT_TAIL_CHARS)
}

/** One child that serves a model. Its output is read to the end: a full pipe would block it after some 850 requests. */
export class ServerProcess {
  readonly spawnedAtMs = performance.now()
  /** Never rejects. Null when we ended it, or when it never ran. */
  readonly exited: Promise<ServerExit | null>
  /** The beginning of its error output, which names the back end. */
  banner = ''
  stderrTail = ''
  stdoutTail = ''
  readonly #stopping = new AbortController()
  /** Why it does not run any more. */
  #ending: string | null = null

  constructor(
    run: typeof runProgram,
    path: string,
    args: string[],
    readonly address: ServerAddress,
    private readonly name = 'whisper-server',
  ) {
    const running = run(path, args, {
      timeoutMs: null,
      signal: this.#stopping.signal,
      graceMs: KILL_GRACE_MS,
      maxOutputLength: OUTPUT_TAIL_CHARS,
      onOutput: (text) => {
        this.stdoutTail = appendRollingTail(this.stdoutTail, text)
      },
      onErrorOutput: (text) => {
        if (this.banner.length < BANNER_CHARS) this.banner += text
        this.stderrTail = appendRollingTail(this.stderrTail, text)
      },
    })
    this.exited = running.then(
      ({ exitCode, signal = null }) => {
        const exit = { code: exitCode, signal }
        this.#ending = `exited (${describeExit(exit)}): ${this.stderrTail.trim().split('\n').at(-1)}`
        return exit
      },
      (error: unknown) => {
        const code = errorCode(error)
        this.#ending ??= `spawn failed${code ? ` (${code})` : ''}: ${errorMessage(error)}`
        return null
      },
    )
  }

  get isRunning(): boolean {
    return this.#ending === null
  }

  /** Resolves once the model is loaded. Otherwise the child is gone when this rejects. */
  async waitUntilReady(timeoutMs = HEALTH_GATE_TIMEOUT_MS): Promise<void> {
    const deadline = performance.now() + timeoutMs
    while (this.isRunning && performance.now() < deadline) {
      if ((await isHealthy(this.address)) && this.isRunning) return
      await sleep(HEALTH_POLL_MS)
    }
    const reason = this.#ending ?? `did not answer within ${timeoutMs} ms`
    await this.stop()
    throw new WarmServerStartError(`${this.name} ${reason}`)
  }

  /** Asks it to end, kills it after a grace period, and resolves when it is gone. */
  async stop(): Promise<void> {
    this.#ending ??= 'was stopped'
    this.#stopping.abort()
    await this.exited
  }
}

/*
 * Keeps a server child available to the decodes of a session. The first start and every respawn go
 * through `#share`, so `#starting` holds the one in flight and later callers wait for it. A child
 * that dies is only recorded and reported; the next `acquire` replaces it. Successful decodes
 * reset the budget that respawns use up, and a shutdown ends waits and refuses further calls to
 * `acquire`.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { createLogger } from '@node/log'
import type { runProgram } from '@node/processes/run'
import { AppError, errorMessage } from '@shared/errors'
import { SECOND, type Seconds } from '@shared/time/durations'
import { parseWhisperBackendFromBanner, type WhisperBackend } from '../backend'
import { runWhisper } from '../run-whisper'
import { WarmServerRespawnBudgetExhaustedError, WarmServerStartError } from './errors'
import { pickAddress, type ServerAddress } from './requests'
import { describeExit, type ServerExit, ServerProcess } from './server-process'

const log = createLogger('warm-whisper-server')

/**
 * Counted from the spawn of the previous child, not from its death: one that lived 2 s costs a
 * wait of 3 s, one that lived a minute costs none.
 */
const RESPAWN_COOLDOWN_MS = 5 * SECOND
/** In a row, without a successful decode between them. */
const MAX_SERVER_RESPAWNS = 3

export interface WhisperServerExitInfo {
  /** `wedged`: we killed it because it stopped answering. */
  kind: 'exited' | 'wedged'
  exitCode: number | null
  signal: string | null
  uptimeSec: Seconds
  /**
   * Successful decodes of the whole session, not just of this child.
   */
  requestsServed: number
  sessionRespawns: number
  consecutiveRespawns: number
  backend: WhisperBackend
  stderrTail: string
  stdoutTail: string
  /** Of the window that it was wedged on. */
  windowSec?: Seconds
}

export interface SupervisorOptions {
  /** The `whisper-server` program. */
  serverPath: string
  run?: typeof runProgram
  respawnCooldownMs?: number
  /** After every start, also a respawn. */
  onReady?(backend: WhisperBackend): void
  /** For an exit that nobody asked for. */
  onExit?(info: WhisperServerExitInfo): void
}

/** Owns the `whisper-server` child of one session: starts it, replaces a dead one within a budget, and stops it. */
export class ServerSupervisor {
  /**
   * Grows for the whole session, while `consecutiveRespawns` falls to 0 at a success.
   */
  respawnCount = 0
  consecutiveRespawns = 0
  backend: WhisperBackend = 'unknown'
  #requestsServed = 0
  #lastExit: ServerExit = { code: null, signal: null }
  #server: ServerProcess | null = null
  #starting: Promise<ServerProcess> | null = null
  /**
   * Aborted once and never renewed, so a supervisor that was shut down can't be used again.
   */
  readonly #shutdown = new AbortController()

  constructor(
    private readonly options: SupervisorOptions,
    private readonly buildArgs: (address: ServerAddress) => string[],
  ) {}

  /** Rejects with `WarmServerStartError`. */
  async start(): Promise<void> {
    await this.#share(this.#spawn())
  }

  /** Returns the running server. All callers that find it dead share one respawn. */
  async acquire(): Promise<ServerProcess> {
    this.#shutdown.signal.throwIfAborted()
    // Comes before the check of `#server`, which already counts as running while its model still
    // loads.
    if (this.#starting) return this.#starting
    if (this.#server?.isRunning) return this.#server
    if (this.consecutiveRespawns < MAX_SERVER_RESPAWNS) return this.#share(this.#respawn())
    const lastExit = describeExit(this.#lastExit)
    throw new WarmServerRespawnBudgetExhaustedError(this.consecutiveRespawns, this.respawnCount, lastExit)
  }

  /** Gives the whole budget back. */
  recordSuccess(): void {
    this.#requestsServed++
    this.consecutiveRespawns = 0
  }

  /** Returns at once; a respawn waits until it is gone. */
  killWedged(server: ServerProcess, windowSec: Seconds): void {
    // Two decodes can time out on the same child. `stop` marks it as ended at once, so the second
    // call returns here and the exit is reported once.
    if (!server.isRunning) return
    void server.stop()
    // Set by hand, since `exited` gives null for a child that we ended, and `#reportExit` reads
    // this field.
    this.#lastExit = { code: null, signal: 'SIGTERM' }
    log.warn(`the whisper-server child stopped answering on a window of ${windowSec.toFixed(1)} s and is killed`)
    this.#reportExit(server, 'wedged', windowSec)
  }

  async shutDown(): Promise<void> {
    // Before the stop, so that a respawn in its cooldown ends and a spawn still picking its
    // address starts no child.
    this.#shutdown.abort(new AppError('CANCELLED', 'the whisper-server transcriber is shutting down'))
    await this.#server?.stop()
  }

  #share(starting: Promise<ServerProcess>): Promise<ServerProcess> {
    // Also clears after a failure; otherwise every later `acquire` would get the same rejected
    // promise.
    this.#starting = starting.finally(() => {
      this.#starting = null
    })
    return this.#starting
  }

  async #respawn(): Promise<ServerProcess> {
    // Both count before the attempt, so a respawn that fails uses up budget too.
    this.respawnCount++
    this.consecutiveRespawns++
    const { respawnCooldownMs = RESPAWN_COOLDOWN_MS } = this.options
    const { signal } = this.#shutdown
    try {
      // A wedged child may still be in its grace period; the new one starts after it is gone.
      await this.#server?.exited
      // Without an earlier child the elapsed time is infinite, and the wait becomes 0.
      const sinceSpawnMs = performance.now() - (this.#server?.spawnedAtMs ?? -Infinity)
      await sleep(Math.max(0, respawnCooldownMs - sinceSpawnMs), undefined, { signal })
      return await this.#spawn()
    } catch (cause) {
      // A shutdown during the wait surfaces as its own `CANCELLED` error, not as a failed respawn.
      signal.throwIfAborted()
      throw new AppError('ENGINE_FAILED', `whisper-server respawn failed: ${errorMessage(cause)}`, { cause })
    }
  }

  async #spawn(): Promise<ServerProcess> {
    const { run = runWhisper, serverPath, onReady } = this.options
    const address = await pickAddress().catch((cause: unknown) => {
      throw new WarmServerStartError(errorMessage(cause), { cause })
    })
    this.#shutdown.signal.throwIfAborted()
    const server = new ServerProcess(run, serverPath, this.buildArgs(address), address)
    // Set before the child is ready, so that `shutDown` can also stop one that is loading.
    this.#server = server
    let wasReady = false
    void server.exited.then((exit) => {
      if (!exit) return
      this.#lastExit = exit
      // An exit during loading already rejects through `waitUntilReady`, so only a later one is
      // reported.
      if (wasReady) this.#handleDeath(server)
    })
    await server.waitUntilReady()
    wasReady = true
    this.backend = parseWhisperBackendFromBanner(server.banner)
    onReady?.(this.backend)
    return server
  }

  #handleDeath(server: ServerProcess): void {
    log.warn(
      `the whisper-server child EXITED mid-session (${describeExit(this.#lastExit)}). Live transcription cannot decode ` +
        'until it is respawned; the next decode will attempt that. ' +
        `stderr tail: ${server.stderrTail.slice(-400).trim()} | stdout tail: ${server.stdoutTail.slice(-200).trim()}`,
    )
    this.#reportExit(server, 'exited')
  }

  #reportExit(server: ServerProcess, kind: WhisperServerExitInfo['kind'], windowSec?: Seconds): void {
    // An error from the callback would otherwise replace the timeout error after `killWedged`, or
    // become an unhandled rejection after a death.
    try {
      this.options.onExit?.({
        kind,
        exitCode: this.#lastExit.code,
        signal: this.#lastExit.signal,
        uptimeSec: (performance.now() - server.spawnedAtMs) / SECOND,
        requestsServed: this.#requestsServed,
        sessionRespawns: this.respawnCount,
        consecutiveRespawns: this.consecutiveRespawns,
        backend: this.backend,
        stderrTail: server.stderrTail,
        stdoutTail: server.stdoutTail,
        windowSec,
      })
    } catch (error) {
      log.warn('the exit could not be reported:', error)
    }
  }
}

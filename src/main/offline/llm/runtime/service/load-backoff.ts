import { createLogger } from '@node/log'
import { WorkerExitError } from '@node/processes/worker'
import { errorMessage } from '@shared/errors'
import type { LlmLoadFailure } from '@shared/models/language-model'
import { MINUTE, SECOND } from '@shared/time/durations'
import { addLlmBreadcrumb } from './breadcrumb'

const log = createLogger('LLM.ensureLoaded')

const MAX_BACKOFF_MS = 8 * MINUTE
const OUT_OF_MEMORY = /not enough (vram|memory)|insufficient memory|out of memory|failed to (allocate|fit)/i

class InsufficientMemoryError extends Error {
  override name = 'InsufficientMemoryError'
}

function isInsufficientMemoryLoadError(error: unknown): boolean {
  return error instanceof Error && (/insufficientmemory/i.test(error.name) || OUT_OF_MEMORY.test(error.message))
}

/** After a load ran out of memory, keeps the same load from straining the computer again for a while. */
export class LoadBackoff {
  #failure: LlmLoadFailure | null = null

  get lastFailure(): Readonly<LlmLoadFailure> | null {
    return this.#failure
  }

  clear(): void {
    this.#failure = null
  }

  /** Throws while a load with this signature has to wait. */
  assertMayLoad(signature: string): void {
    if (this.#failure?.signature !== signature) this.clear()
    if (!this.#failure) return
    const { at, consecutive, message } = this.#failure
    const waitMs = at + backoffMs(consecutive) - Date.now()
    // A longer one means that the clock was set back.
    if (waitMs <= 0 || waitMs > backoffMs(consecutive)) return
    const seconds = Math.ceil(waitMs / SECOND)
    throw new InsufficientMemoryError(
      `local LLM load is in backoff after an out-of-memory failure (retry in ~${seconds}s): ${message}`,
    )
  }

  /** Ignores a failure that has nothing to do with memory. */
  recordLoadFailure(error: unknown, signature: string): void {
    if (!isInsufficientMemoryLoadError(error) && !isOutOfMemoryExit(error)) return
    const consecutive = this.#failure?.signature === signature ? this.#failure.consecutive + 1 : 1
    const message = errorMessage(error)
    this.#failure = { at: Date.now(), message, consecutive, signature }

    const backoffS = backoffMs(consecutive) / SECOND
    log.warn(`OOM-class load failure #${consecutive}; short-circuiting ensureLoaded for ~${backoffS}s. ${message}`)
    addLlmBreadcrumb('qwen3_load_oom_backoff', 'warning', { consecutive, backoffS, signature })
  }
}

function backoffMs(consecutive: number): number {
  return Math.min(MAX_BACKOFF_MS, MINUTE * 2 ** (consecutive - 1))
}

/** A fault in native code, such as a driver's. */
export function isNativeCrash(error: unknown): boolean {
  return error instanceof WorkerExitError && !isOutOfMemoryExit(error)
}

/** A kill of our own is no `WorkerExitError`, so this SIGKILL came from the system. */
function isOutOfMemoryExit(error: unknown): boolean {
  return error instanceof WorkerExitError && (error.exit.exitCode === 1 || error.exit.signal === 'SIGKILL')
}

/*
 * Runs the language model in its own worker process and turns the message traffic with it into
 * promises. Load, prompt and measure go through one private method, which hands the worker a
 * request with a `pick` function: `pick` returns the result, throws to reject, or returns
 * undefined for a message that does not settle the request. A single abort signal, shared by these
 * requests, marks the client as disposed; it cannot be reset, so another model process needs a new
 * client. Failures of the process, timeouts and disposal reach callers as distinct errors.
 */
import { randomUUID } from 'node:crypto'
import { vulkanEnv } from '@main/offline/llm/gpu/system'
import {
  CudaUnavailableError,
  type LlmLoadedOutput,
  type LlmLoadInput,
  type LlmPromptInput,
  type LlmWorkerInbound,
  type LlmWorkerOutbound,
  llmWorker,
} from '@node/llm/protocol'
import { createLogger } from '@node/log'
import { startWorker, WorkerExitError, type WorkerProcess } from '@node/processes/worker'
import { AppError, errorCode } from '@shared/errors'
import { MINUTE, SECOND } from '@shared/time/durations'

const log = createLogger('llm-worker')

const LOAD_TIMEOUT_MS = 3 * MINUTE
const MEASURE_TIMEOUT_MS = 30 * SECOND
const DISPOSE_TIMEOUT_MS = 2 * SECOND

export interface TokenCounts {
  contextTokens: number
  counts: number[]
}

/**
 * Not exported, so code elsewhere can recognise it by its `name` but not by `instanceof`.
 */
class WorkerLoadTimeoutError extends Error {
  override name = 'WorkerLoadTimeoutError'
}

/** The error of work that we ended ourselves by unloading the model. Such a job can simply run again. */
export function disposedError(): AppError {
  return new AppError('LLM_DISPOSED', 'OfflineLLMService disposed')
}

/** One worker process, with a method for each request. */
export class LlmWorkerClient {
  readonly #worker: WorkerProcess<LlmWorkerInbound, LlmWorkerOutbound>
  readonly #disposal = new AbortController()
  /**
   * Set after a successful load and not cleared again, so it says nothing about the present;
   * `holdsModel` adds the checks for a running process and for disposal.
   */
  #isLoaded = false

  constructor(workerPath?: string) {
    this.#worker = startWorker(llmWorker, { path: workerPath, env: vulkanEnv(process) })
    this.#worker.on('exit', ({ exitCode, signal }) => {
      // A process ended by a signal has no exit code of 0, so it is logged, with the signal in
      // place of the missing code.
      if (exitCode === 0 || this.#disposal.signal.aborted) return
      log.error(`worker process exited with code ${exitCode ?? signal}`)
    })
  }

  get holdsModel(): boolean {
    return this.#isLoaded && this.#worker.isRunning && !this.#disposal.signal.aborted
  }

  async load(payload: LlmLoadInput, timeoutMs = LOAD_TIMEOUT_MS): Promise<LlmLoadedOutput> {
    const pick = (reply: LlmWorkerOutbound) => {
      if (reply.type !== 'error') return reply.type === 'loaded' ? reply.payload : undefined
      throw reply.stage ? new CudaUnavailableError(reply.stage, reply.message) : new Error(reply.message)
    }
    const output = await this.#ask({ type: 'load', payload }, pick, timeoutMs, ' during load').catch(
      (error: unknown) => {
        if (errorCode(error) !== 'TIMEOUT') throw error
        throw new WorkerLoadTimeoutError(`ensureLoaded: load timed out after ${timeoutMs}ms`)
      },
    )
    this.#isLoaded = true
    return output
  }

  /** Resolves with the answer. `onReply` gets this job's other messages. The caller's watchdog bounds the wait. */
  prompt(payload: LlmPromptInput, onReply: (reply: LlmWorkerOutbound) => void): Promise<string> {
    const pick = (reply: LlmWorkerOutbound) => {
      // Replies of other jobs, and replies that carry no job id, must not settle this one or reach
      // its `onReply`.
      if (jobIdOf(reply) !== payload.jobId) return undefined
      if (reply.type === 'error') throw new Error(reply.message)
      if (reply.type === 'done') return reply.text
      onReply(reply)
      return undefined
    }
    return this.#ask({ type: 'prompt', payload }, pick, null)
  }

  /**
   * Posts the request and returns. The promise from `prompt` stays open until the worker answers
   * that job or the client is disposed.
   */
  cancel(jobId: string): void {
    this.#worker.post({ type: 'cancel', jobId })
  }

  yieldGpuUntil(yieldUntilMs: number): void {
    this.#worker.post({ type: 'gpuYield', yieldUntilMs })
  }

  async measure(texts: string[]): Promise<TokenCounts> {
    // A fresh id for each call keeps simultaneous measurements from taking each other's counts.
    const requestId = randomUUID()
    const { contextTokens, counts, error } = await this.#ask(
      { type: 'measure', requestId, texts },
      (reply) => (reply.type === 'measured' && reply.requestId === requestId ? reply : undefined),
      MEASURE_TIMEOUT_MS,
      ' while counting tokens',
    ).catch((failure: unknown) => {
      if (errorCode(failure) !== 'TIMEOUT') throw failure
      throw new Error(`llm-worker did not count tokens within ${MEASURE_TIMEOUT_MS}ms`)
    })
    // Callers may pair counts with texts by index, so three texts answered with two counts is a
    // failure, not a partial result.
    if (error || counts.length !== texts.length) {
      throw new Error(`llm-worker could not count tokens: ${error || 'count mismatch'}`)
    }
    return { contextTokens, counts }
  }

  /** Rejects every open request with `reason`, and resolves when the process is gone. A load is not waited for. */
  async dispose(reason: Error = disposedError()): Promise<void> {
    // Read before the abort, because `holdsModel` is false from then on and the worker would not
    // be asked to unload.
    const hadModel = this.holdsModel
    this.#disposal.abort(reason)
    if (hadModel) {
      const pick = (reply: LlmWorkerOutbound) => (reply.type === 'disposed' ? reply : undefined)
      // Bypasses `#ask`, whose signal is already aborted. A failure or a silence of two seconds is
      // ignored, since the kill below follows in either case.
      await this.#worker.ask({ type: 'dispose' }, pick, { timeoutMs: DISPOSE_TIMEOUT_MS }).catch(() => {})
    }
    await this.#worker.kill()
  }

  async #ask<Result>(
    request: LlmWorkerInbound,
    pick: (reply: LlmWorkerOutbound) => Result | undefined,
    timeoutMs: number | null,
    activity = '',
  ): Promise<Result> {
    const { signal } = this.#disposal
    try {
      return await this.#worker.ask(request, pick, { timeoutMs, signal })
    } catch (error) {
      // Comes first so that a disposed client rejects with the reason given to `dispose`, even if
      // the worker reported an exit or a timeout.
      signal.throwIfAborted()
      if (errorCode(error) === 'CANCELLED') throw disposedError()
      if (!(error instanceof WorkerExitError)) throw error
      const exitError = new WorkerExitError('llm-worker', error.exit)
      exitError.message += activity
      throw exitError
    }
  }
}

function jobIdOf(reply: LlmWorkerOutbound): string | undefined {
  // Some messages keep the job id inside `payload` and others at the top level.
  const fields = 'payload' in reply ? reply.payload : reply
  return 'jobId' in fields ? fields.jobId : undefined
}

/*
 * Starts a Kroko worker process and has it load a model. The caller gets the worker at once,
 * together with a promise for the load, so it can end the worker before the model is ready. If the
 * load fails, the worker is killed first and the error is then put into words for the caller. The
 * check for missing model files is a separate step, which `loadWorker` does not take itself.
 */
import { existsSync } from 'node:fs'
import { startWorker, WorkerExitError, type WorkerProcess } from '@node/processes/worker'
import { type KrokoModelPaths, type KrokoReply, type KrokoRequest, krokoWorker } from '@node/speech/kroko/protocol'
import { AppError, errorCode } from '@shared/errors'
import { STREAMING_ASR_PARTS } from '@shared/models/speech-models'
import { type Milliseconds, SECOND } from '@shared/time/durations'

const DEFAULT_LOAD_TIMEOUT_MS = 60 * SECOND

const THREADS = 2

export type KrokoWorker = WorkerProcess<KrokoRequest, KrokoReply>

export interface LoadOptions {
  /** Another program than the real worker. */
  workerPath?: string
  /**
   * Left out, it is 60 seconds.
   */
  loadTimeoutMs?: Milliseconds
}

export interface LoadingWorker {
  worker: KrokoWorker
  /** When it rejects, the worker is gone. */
  loaded: Promise<void>
}

export function assertModelFilesExist(modelPaths: KrokoModelPaths): void {
  // Reports the first missing part in the order of `STREAMING_ASR_PARTS`, even if several are
  // missing.
  const part = STREAMING_ASR_PARTS.find((name) => !existsSync(modelPaths[name]))
  if (part) throw new AppError('MODEL_MISSING', `Kroko model ${part} file not found on disk: ${modelPaths[part]}`)
}

export function loadWorker(modelPaths: KrokoModelPaths, options: LoadOptions): LoadingWorker {
  const { workerPath: path, loadTimeoutMs: timeoutMs = DEFAULT_LOAD_TIMEOUT_MS } = options
  const worker = startWorker(krokoWorker, { path })
  const loaded = worker.ask({ type: 'load', modelPaths, numThreads: THREADS }, pickLoaded, { timeoutMs }).then(
    () => {},
    async (error: unknown) => {
      // Awaited before the error is thrown on. `LoadingWorker` promises that the worker is gone
      // once `loaded` rejects.
      await worker.kill()
      throw explain(error, timeoutMs)
    },
  )
  return { worker, loaded }
}

/**
 * Picks the answer to the load request out of the worker's replies. An error reply throws, and a
 * reply of another kind gives undefined, not false, which marks it as not the answer.
 */
function pickLoaded(reply: KrokoReply): true | undefined {
  if (reply.type === 'error') throw new AppError('ENGINE_FAILED', `Kroko model failed to load: ${reply.message}`)
  return reply.type === 'loaded' || undefined
}

function explain(cause: unknown, timeoutMs: Milliseconds): unknown {
  if (cause instanceof WorkerExitError) {
    // A worker ended by a signal has no exit code, so the message names the signal, as in `(code
    // SIGKILL)`.
    const code = cause.exit.exitCode ?? cause.exit.signal
    return new AppError('ENGINE_FAILED', `Kroko worker exited while loading (code ${code})`, { cause })
  }
  // A timeout gets a message with the limit in it, such as 1 ms. Other errors, like the one from
  // `pickLoaded`, already say what happened and pass unchanged.
  return errorCode(cause) === 'TIMEOUT'
    ? new AppError('TIMEOUT', `Kroko model did not load within ${timeoutMs} ms`)
    : cause
}

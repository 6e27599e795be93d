/**
 * Tries back ends of the language model, each in a worker of its own: a driver that crashes or hangs takes only that one
 * with it. No function here rejects.
 */
import { setTimeout as delay } from 'node:timers/promises'
import {
  type LlmBackendProbeInput,
  type LlmBackendProbeResult,
  type LlmBindingProbeInput,
  type LlmBindingProbeResult,
  type LlmCudaBundleSpec,
  type LlmWorkerInbound,
  type LlmWorkerOutbound,
  llmWorker,
} from '@node/llm/protocol'
import { startWorker, WorkerExitError } from '@node/processes/worker'
import { errorCode, errorMessage } from '@shared/errors'
import type { LlmBackend } from '@shared/models/language-model'
import { MINUTE, SECOND } from '@shared/time/durations'
import { vulkanEnv } from './system'

/** The first run compiles the card's programs, which alone can take over a minute. */
const BACKEND_PROBE_TIMEOUT_MS = 4 * MINUTE
const BINDING_PROBE_TIMEOUT_MS = 90 * SECOND
const KILL_WAIT_MS = 5 * SECOND

interface Unanswered {
  /** The worker died. */
  crashed?: boolean
  timedOut?: boolean
}

export type BackendProbeOutcome = Omit<LlmBackendProbeResult, 'deviceNames'> &
  Partial<Pick<LlmBackendProbeResult, 'deviceNames'>> &
  Unanswered & { elapsedMs?: number }

type BindingProbeOutcome = LlmBindingProbeResult & Unanswered

interface ProbeOptions {
  signal?: AbortSignal
  /** Another program than the built worker. */
  workerPath?: string
  timeoutMs?: number
}

interface BackendProbeOptions extends Omit<LlmBackendProbeInput, 'backend'>, ProbeOptions {
  /** In the order to try. */
  candidates: LlmBackend[]
  onCandidate?(
    event:
      | { backend: LlmBackend; phase: 'started' }
      | { backend: LlmBackend; phase: 'finished'; outcome: BackendProbeOutcome },
  ): void
}

/** Loads the model on each candidate, one after the other, and measures how fast it reads. */
export async function runBackendCapabilityProbe({
  candidates,
  onCandidate,
  cudaBundle,
  signal,
  workerPath,
  timeoutMs = BACKEND_PROBE_TIMEOUT_MS,
  ...input
}: BackendProbeOptions): Promise<BackendProbeOutcome[]> {
  const outcomes: BackendProbeOutcome[] = []
  for (const backend of candidates) {
    if (signal?.aborted) break
    onCandidate?.({ backend, phase: 'started' })
    const payload = { ...input, backend, cudaBundle: backend === 'cuda' ? cudaBundle : undefined }
    const startedAt = performance.now()
    const outcome = await askThrowawayWorker(
      { type: 'probeBackend', payload },
      (reply) => (reply.type === 'backendProbeResult' ? reply.payload : undefined),
      { signal, workerPath, timeoutMs },
    ).catch((error: unknown) => ({
      ok: false,
      backend,
      ...describeSilence(error),
      elapsedMs: Math.round(performance.now() - startedAt),
    }))
    outcomes.push(outcome)
    onCandidate?.({ backend, phase: 'finished', outcome })
  }
  return outcomes
}

/** Only loads the back end's library, and asks it for devices. */
export async function runBindingProbe(
  { backend, cudaBundle }: { backend: LlmBackend; cudaBundle?: LlmCudaBundleSpec },
  { timeoutMs = BINDING_PROBE_TIMEOUT_MS, ...options }: ProbeOptions = {},
): Promise<BindingProbeOutcome> {
  const payload: LlmBindingProbeInput = { backend, cudaBundle: backend === 'cuda' ? cudaBundle : undefined }
  const startedAt = performance.now()
  return askThrowawayWorker(
    { type: 'probeBinding', payload },
    (reply) => (reply.type === 'bindingProbeResult' ? reply.payload : undefined),
    { ...options, timeoutMs },
  ).catch((error: unknown) => {
    const silence = describeSilence(error)
    const stage = silence.crashed ? ('crash' as const) : undefined
    return {
      ok: false,
      backend,
      gpu: null,
      deviceNames: [],
      stage,
      ...silence,
      elapsedMs: Math.round(performance.now() - startedAt),
    }
  })
}

/** The worker is gone afterwards: one that was left would keep a whole model in the card's memory. */
async function askThrowawayWorker<Result>(
  request: LlmWorkerInbound,
  pick: (reply: LlmWorkerOutbound) => Result | undefined,
  { signal, workerPath, timeoutMs }: ProbeOptions & { timeoutMs: number },
): Promise<Result> {
  const worker = startWorker(llmWorker, { path: workerPath, env: vulkanEnv(process) })
  const pickOrThrow = (reply: LlmWorkerOutbound) => {
    if (reply.type === 'error' && reply.jobId === undefined) throw new Error(reply.message)
    return pick(reply)
  }
  // A process that hangs inside a driver outlives even a kill.
  const end = () => Promise.race([worker.kill(), delay(KILL_WAIT_MS, undefined, { ref: false })])
  return worker.ask(request, pickOrThrow, { timeoutMs, signal }).finally(end)
}

function describeSilence(error: unknown): Unanswered & { error: string } {
  return {
    error: errorMessage(error),
    ...(error instanceof WorkerExitError && { crashed: true }),
    ...(errorCode(error) === 'TIMEOUT' && { timedOut: true }),
  }
}

/** One generation on a worker that holds a model. */
import { randomUUID } from 'node:crypto'
import type { LlmContextFigures, LlmPromptInput, LlmSampling, LlmWorkerOutbound } from '@node/llm/protocol'
import { resolveYieldExpiry, YIELD_DEMAND_REFRESH_MS } from '@node/llm/token-yield'
import { createLogger } from '@node/log'
import type { LlmContextTruncationWarning, LlmGenerationProgress } from '@shared/models/language-model'
import { SECOND } from '@shared/time/durations'
import type { GpuArbiter } from '../sharing/gpu-arbiter'
import { addLlmBreadcrumb } from './breadcrumb'
import type { LlmWorkerClient } from './worker-client'

const log = createLogger('LLM.complete')

export const WATCHDOG_KILL_GRACE_MS = 10 * SECOND

export interface GenerationOptions extends LlmSampling {
  /** The id that warnings and figures carry. Default: a new one. */
  jobId?: string
  system?: string
  /**
   * The part of the prompt whose first lines are dropped when the prompt is too long for the context. Without it such
   * a prompt fails with the message of `LocalContextTooSmallError`.
   */
  transcript?: string
  signal?: AbortSignal
  onToken?(text: string): void
  onGenerationProgress?(progress: LlmGenerationProgress): void
  onContextUsage?(usage: LlmContextFigures): void
}

interface JobEnvironment {
  client: LlmWorkerClient
  arbiter: GpuArbiter
  onTruncation(warning: LlmContextTruncationWarning): void
}

export async function runJob(prompt: string, options: GenerationOptions, environment: JobEnvironment): Promise<string> {
  const { client, arbiter, onTruncation } = environment
  const { jobId = randomUUID(), system, maxTokens, temperature, topK, thoughtTokens, transcript, signal } = options
  const transcriptRange = findRange(prompt, transcript)
  const startedAt = performance.now()

  const onReply = (reply: LlmWorkerOutbound) => {
    if (reply.type === 'chunk') options.onToken?.(reply.text)
    else if (reply.type === 'contextUsage') options.onContextUsage?.(reply.payload)
    else if (reply.type === 'contextTruncation') onTruncation(reply.payload)
    else if (reply.type === 'genProgress') {
      const { jobId: _, ...counts } = reply.payload
      options.onGenerationProgress?.({
        ...counts,
        thoughtBudget: thoughtTokens ?? 0,
        elapsedMs: Math.round(performance.now() - startedAt),
      })
    }
  }

  const stops = [forwardCancel(client, jobId, signal), forwardGpuDemand(client, arbiter)]
  try {
    const input = { jobId, prompt, system, maxTokens, temperature, topK, thoughtTokens, transcriptRange }
    return await client.prompt(input, onReply)
  } finally {
    for (const stop of stops) stop()
  }
}

function findRange(prompt: string, transcript = ''): LlmPromptInput['transcriptRange'] {
  const start = transcript ? prompt.indexOf(transcript) : -1
  return start < 0 ? undefined : { start, end: start + transcript.length }
}

/** A worker that does not end a cancelled job in time is ended itself. */
function forwardCancel(client: LlmWorkerClient, jobId: string, signal?: AbortSignal): () => void {
  let grace: NodeJS.Timeout | undefined
  const giveUp = () => {
    log.error(
      `worker did not acknowledge cancel for ${jobId} within ${WATCHDOG_KILL_GRACE_MS}ms -- the child is wedged, not busy. Rejecting locally and killing it; the next request re-spawns.`,
    )
    addLlmBreadcrumb('llm_worker_cancel_unacknowledged', 'error', { jobId, graceMs: WATCHDOG_KILL_GRACE_MS })
    const reason = 'local LLM worker stopped responding and did not acknowledge cancellation; it has been restarted'
    void client.dispose(new Error(reason))
  }
  const cancel = () => {
    client.cancel(jobId)
    grace = setTimeout(giveUp, WATCHDOG_KILL_GRACE_MS)
  }
  signal?.addEventListener('abort', cancel)
  return () => {
    signal?.removeEventListener('abort', cancel)
    clearTimeout(grace)
  }
}

/** Keeps asking the worker to yield the graphics card for as long as live speech is being decoded. */
function forwardGpuDemand(client: LlmWorkerClient, arbiter: GpuArbiter): () => void {
  let renewal: NodeJS.Timeout | undefined
  const renew = () => client.yieldGpuUntil(resolveYieldExpiry(Date.now()))
  const follow = (isActive: boolean) => {
    clearInterval(renewal)
    if (!isActive) return
    renew()
    renewal = setInterval(renew, YIELD_DEMAND_REFRESH_MS)
  }
  follow(arbiter.isLiveDecodeDemandActive())
  const unsubscribe = arbiter.onLiveDecodeDemandChange(follow)
  return () => {
    unsubscribe()
    follow(false)
  }
}

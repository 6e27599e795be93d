import { desktop } from '@renderer/lib/desktop'
import {
  findLocalLlmId,
  LOCAL_LLM_BLOCKED_BY_RECORDING_REASON,
  probeLocalLlmQueue,
  ranLocalLlmOnProcessor,
} from '@renderer/lib/local-mode/language-models'
import {
  computeLocalLlmTimeoutMs,
  LocalLlmTimeoutError,
  runLocalLlmWithBudget,
} from '@renderer/lib/local-mode/on-device-ai'
import { errorMessage } from '@shared/errors'
import type { AiHelper } from '@shared/live-ai/helper'
import { NO_MODEL_INSTALLED } from './failure-reason'
import type { LocalTimeoutBreaker } from './timeout-breaker'

export interface DeviceOptions {
  modelId?: string
  signal?: AbortSignal
  /** Fail at once while a recording pauses the queue: by its end the answer would be stale. */
  cannotWait?: boolean
  /** Given by the scans, which are repeated. */
  breaker?: LocalTimeoutBreaker
  /** A recording has the graphics card, so the answer takes several times as long. */
  onCpuRoute?(): void
}

/** `error` is null when the model ran, and wrote nothing usable. */
export type DeviceOutcome<Answer> = { answer: Answer; error?: undefined } | { answer: null; error: string | null }

/** Never rejects. It needs no AI consent, since nothing leaves this computer. */
export async function runOnDevice<Request, Answer>(
  helper: Pick<AiHelper<Request, Answer>, 'task' | 'prompt' | 'read'>,
  request: Request,
  { modelId, signal, cannotWait, breaker, onCpuRoute }: DeviceOptions,
): Promise<DeviceOutcome<Answer>> {
  const llmModelId = await findLocalLlmId(modelId)
  if (!llmModelId) return { answer: null, error: NO_MODEL_INSTALLED }
  const { paused, cpuRouted } = await probeLocalLlmQueue(llmModelId)
  if (paused && cannotWait) return { answer: null, error: LOCAL_LLM_BLOCKED_BY_RECORDING_REASON }
  if (breaker?.breakerOpen(llmModelId)) return { answer: null, error: 'Earlier scans timed out' }

  if (cpuRouted) onCpuRoute?.()
  const prompt = helper.prompt(request)
  // A scan would come round again before its answer.
  const isSlow = cpuRouted || (!breaker && (await ranLocalLlmOnProcessor()))
  const budgetMs = computeLocalLlmTimeoutMs(prompt.transcript.length + prompt.question.length, { cpuRouted: isSlow })
  try {
    const job = { ...prompt, op: 'ask', llmModelId, task: helper.task } as const
    const reply = await runLocalLlmWithBudget(desktop.offline.transcribe, job, budgetMs, { signal })
    if (!reply.ok) return { answer: null, error: reply.error }
    breaker?.recordLocalAnswer()
    const answer = helper.read(reply.text, request)
    return answer ? { answer } : { answer: null, error: null }
  } catch (error) {
    if (error instanceof LocalLlmTimeoutError) breaker?.recordLocalTimeout(llmModelId)
    return { answer: null, error: errorMessage(error) }
  }
}

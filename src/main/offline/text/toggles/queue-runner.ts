import type { AwaitedLlmJobRequest } from '@main/offline/llm/queue/job'
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import { AppError } from '@shared/errors'
import { CANCELLED } from '@shared/failure-texts'
import type { StagingId, UserId } from '@shared/ids'
import type { LlmJobPayload } from '@shared/models/llm-job'
import type { BatchRunner } from '@shared/translation/translate-segments'
import type { AskTidy } from './tidy'

export interface LlmRun {
  queue: Pick<OfflineLLMQueue, 'enqueueAndAwait'>
  /** The owner of the transcript, who need not be signed in. */
  userId: UserId
  llmModelId: string
  /** Joins the jobs of one run in the list of local work. */
  progressGroup?: string
  subject?: string
  clientStagingId?: StagingId
}

/** The jobs of one run. When the person cancels one of them, none follows. */
export function createRunJobs({ queue, userId, ...job }: LlmRun, outer: AbortSignal) {
  const controller = new AbortController()
  const signal = AbortSignal.any([outer, controller.signal])
  const run = async (
    request: Pick<AwaitedLlmJobRequest, 'source' | 'abortSignal' | 'onToken'>,
    call: Partial<LlmJobPayload>,
  ) => {
    const payload = { ...job, ...call, op: 'complete', priority: 'background' } as const
    const result = await queue.enqueueAndAwait({ userId, ...request, payload })
    if (result.ok) return result.text
    if (result.error === CANCELLED) controller.abort(new AppError('CANCELLED', 'The run was cancelled'))
    throw new Error(result.error)
  }
  const translateBatch: BatchRunner = ({ system, prompt, signal }) =>
    run({ source: 'qwen3-translation', abortSignal: signal }, { system, prompt, temperature: 0, task: 'translation' })
  const tidy: AskTidy = ({ onToken, ...call }) =>
    run({ source: 'post-processing', abortSignal: signal, onToken }, { ...call, task: 'tidy' })
  return { signal, translateBatch, tidy }
}

import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import { AppError } from '@shared/errors'
import { CANCELLED } from '@shared/failure-texts'
import type { StagingId, UserId } from '@shared/ids'
import type { LlmJobOwner, LlmJobPayload } from '@shared/models/llm-job'
import type { BatchRunner } from '@shared/translation/translate-segments'
import type { AskTidy } from './tidy'

type LlmQueue = Pick<OfflineLLMQueue, 'enqueueAndAwait'>

export interface LlmRun {
  queue: LlmQueue
  /** The owner of the transcript, who need not be signed in. */
  userId: UserId
  llmModelId: string
  /** Joins the jobs of one run in the list of local work. */
  progressGroup?: string
  subject?: string
  clientStagingId?: StagingId
}

type TranslationJob = Pick<LlmJobPayload, 'llmModelId' | 'progressGroup' | 'subject' | 'clientStagingId'>

/** The jobs of one run. When the person cancels one of them, none follows. */
export function createRunJobs({ queue, userId, ...job }: LlmRun, outer: AbortSignal) {
  const controller = new AbortController()
  const signal = AbortSignal.any([outer, controller.signal])
  const watched: LlmQueue = {
    async enqueueAndAwait(request) {
      const result = await queue.enqueueAndAwait(request)
      if (!result.ok && result.error === CANCELLED) controller.abort(new AppError('CANCELLED', 'The run was cancelled'))
      return result
    },
  }
  const translateBatch: BatchRunner = createQwen3TranslateRunner(watched, { userId, ...job })
  const tidy: AskTidy = async ({ onToken, ...call }) => {
    const result = await watched.enqueueAndAwait({
      userId,
      source: 'post-processing',
      abortSignal: signal,
      onToken,
      payload: { ...job, ...call, op: 'complete', priority: 'background', task: 'tidy' },
    })
    if (!result.ok) throw new Error(result.error)
    return result.text
  }
  return { signal, translateBatch, tidy }
}

/** Runs each batch as a background job of the language model's queue, for the owner of the recording. */
function createQwen3TranslateRunner(
  queue: Pick<OfflineLLMQueue, 'enqueueAndAwait'>,
  { userId, ...job }: TranslationJob & { userId: LlmJobOwner },
): BatchRunner {
  return async ({ system, prompt, signal }) => {
    const result = await queue.enqueueAndAwait({
      userId,
      source: 'qwen3-translation',
      abortSignal: signal,
      payload: { ...job, op: 'complete', system, prompt, temperature: 0, priority: 'background', task: 'translation' },
    })
    if (!result.ok) throw new Error(result.error || 'queue refused job')
    return result.text
  }
}

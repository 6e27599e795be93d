import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import { AppError } from '@shared/errors'
import { CANCELLED } from '@shared/failure-texts'
import type { StagingId, UserId } from '@shared/ids'
import type { BatchRunner } from '@shared/translation/translate-segments'
import { createQwen3TranslateRunner } from '../translation/queue-runner'
import type { AskTidy } from './tidy'

export type LlmQueue = Pick<OfflineLLMQueue, 'enqueueAndAwait'>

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

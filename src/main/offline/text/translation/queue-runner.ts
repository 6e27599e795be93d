/*
 * Turns the prompt of a translation batch into a queued model job and waits for its text.
 */
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import type { LlmJobOwner, LlmJobPayload } from '@shared/models/llm-job'
import type { BatchRunner } from '@shared/translation/translate-segments'

type TranslationJob = Pick<LlmJobPayload, 'llmModelId' | 'progressGroup' | 'subject' | 'clientStagingId'>

/** Runs each batch as a background job of the language model's queue, for the owner of the recording. */
export function createQwen3TranslateRunner(
  queue: Pick<OfflineLLMQueue, 'enqueueAndAwait'>,
  { userId, ...job }: TranslationJob & { userId: LlmJobOwner },
): BatchRunner {
  return async ({ system, prompt, signal }) => {
    // `userId` is taken out of `job` because it belongs to the request, while the rest is spread
    // into the payload. The batch's own signal goes along, so a cancel can reach the job.
    const result = await queue.enqueueAndAwait({
      userId,
      source: 'qwen3-translation',
      abortSignal: signal,
      payload: { ...job, op: 'complete', system, prompt, temperature: 0, priority: 'background', task: 'translation' },
    })
    // A failed result becomes a rejection, so its error can't pass for an answer. `||` also
    // replaces an empty error text.
    if (!result.ok) throw new Error(result.error || 'queue refused job')
    return result.text
  }
}

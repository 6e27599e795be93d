/** One generation of a job, under the watchdog. */

import { addLlmBreadcrumb } from '@main/offline/llm/runtime/service/breadcrumb'
import type { OfflineLLMService } from '@main/offline/llm/runtime/service/offline-llm-service'
import type { GenerationOptions } from '@main/offline/llm/runtime/service/run-job'
import {
  createGenerationWatchdog,
  LlmGenerationTimeoutError,
  resolveGenerationWatchdog,
} from '@main/offline/llm/runtime/watchdog'
import { createLogger } from '@node/log'
import type { LlmJobPayload } from '@shared/models/llm-job'
import type { LlmQueueWorkerParams } from './job'

const log = createLogger('llm-queue-worker')

export type JobService = Pick<OfflineLLMService, 'complete' | 'enhance' | 'ask' | 'refine' | 'measureTokens'>

/** The job's payload, as changed for this generation. */
export interface ModelCall extends LlmJobPayload {
  /** Notes on a part and second tries are not streamed: a page would append them to the answer. */
  isStreamed: boolean
}

/**
 * Runs one operation with two ways to stop it: the job's own signal and a timeout that the
 * watchdog aborts. The watchdog lives exactly as long as the generation, and every progress report
 * resets its silence through beat().
 */
export async function callModel(service: JobService, job: LlmQueueWorkerParams, call: ModelCall): Promise<string> {
  const { system, temperature, topK, maxTokens, thoughtTokens } = call
  const timeout = new AbortController()
  // The latest counts, kept outside the callbacks so that the watchdog can say how far the model
  // had come.
  let generated = { responseTokens: 0, thoughtTokens: 0 }
  // The transcript's length counts only when the prompt is null or undefined; an empty prompt
  // counts as 0 characters.
  const budgets = resolveGenerationWatchdog((call.prompt ?? call.transcript ?? '').length)
  const watchdog = createGenerationWatchdog(budgets, (reason, budgetMs, elapsedMs) => {
    const detail = `source=${job.source} model=${call.llmModelId} generated=${generated.responseTokens} answer + ${generated.thoughtTokens} thought tokens`
    const error = new LlmGenerationTimeoutError(reason, budgetMs, elapsedMs, detail)
    const { jobId, source } = job
    log.error(`watchdog fired for jobId=${jobId}: ${error.message}`)
    addLlmBreadcrumb('llm_generation_watchdog_fired', 'error', {
      jobId,
      source,
      reason,
      budgetMs,
      elapsedMs,
      modelId: call.llmModelId,
      ...generated,
    })
    // The error travels as the abort reason, from where the catch below picks it up.
    timeout.abort(error)
  })

  watchdog.start()
  try {
    // The await matters: without it the finally block would stop the watchdog while the model is
    // still writing, and the catch would miss a rejection.
    return await runOperation(service, call, {
      jobId: job.jobId,
      system,
      temperature,
      topK,
      maxTokens,
      thoughtTokens,
      signal: AbortSignal.any([job.abortSignal, timeout.signal]),
      onToken: call.isStreamed ? job.onToken : undefined,
      onContextUsage: job.onContextUsage,
      onGenerationProgress: (progress) => {
        generated = { responseTokens: progress.responseTokens, thoughtTokens: progress.thoughtTokens }
        watchdog.beat()
        job.onGenerationProgress(progress)
      },
    })
  } catch (error) {
    // After a timeout the service may reject with an error of its own, so the watchdog's error
    // replaces it. When only the job was aborted, the service's error passes unchanged.
    throw timeout.signal.aborted ? timeout.signal.reason : error
  } finally {
    watchdog.stop()
  }
}

function runOperation(service: JobService, call: ModelCall, options: GenerationOptions): Promise<string> {
  const { prompt, transcript = '', question = '' } = call
  // Each operation takes its text from another place: 'complete' leads with the prompt, 'enhance'
  // with the transcript, and 'ask' leaves the prompt out.
  switch (call.op) {
    case 'complete':
      return service.complete(prompt ?? '', { ...options, transcript })
    case 'enhance':
      return service.enhance(transcript, { ...options, prompt })
    case 'ask':
      return service.ask(transcript, question, options)
    case 'refine':
      // Here an empty transcript also falls back to the prompt, which ?? would not do.
      return service.refine(transcript || (prompt ?? ''), options)
  }
}

/** Runs one job of the queue on the language model. */
import type { LlmRuntime } from '@main/offline/llm/runtime/runtime'
import { DEFAULT_ASK_SYSTEM_PROMPT, ENHANCE_SYSTEM_PROMPT } from '@main/offline/llm/runtime/service/prompts'
import { MODEL_NOT_READY } from '@shared/failure-texts'
import type { LlmJobPayload } from '@shared/models/llm-job'
import type { LlmQueueWorker, LlmQueueWorkerParams } from './job'
import { answerEachPart, answerFromParts } from './long-transcript'
import { callModel, type JobService, type ModelCall } from './model-call'
import { resolveOutputLanguage, withOutputLanguageRule } from './output-language'
import { type Generate, writeAnswer } from './write-answer'

export function makeLlmQueueWorker({ slot, arbiter, readers }: LlmRuntime, getAppLocale: () => string): LlmQueueWorker {
  return async (job) => {
    const startedAt = performance.now()
    const requestedPath = readers.getModelPath(job.payload.llmModelId)
    if (!requestedPath) throw new Error(MODEL_NOT_READY)
    const { priority } = job.payload
    const modelPath = chooseJobModelPath({ requestedPath, priority, residentPath: slot.getLoadedModelPath() })
    const service = await slot.getOrSwitchOfflineLLMService({ modelPath })
    await arbiter.awaitGpuIdleForLlm()
    const text = await answerJob(service, job, getAppLocale())
    return { text, elapsedMs: Math.round(performance.now() - startedAt) }
  }
}

/** Background work is not worth the load of another model. */
export function chooseJobModelPath(choice: {
  requestedPath: string
  priority: LlmJobPayload['priority']
  residentPath: string | null
}): string {
  return (choice.priority === 'background' && choice.residentPath) || choice.requestedPath
}

export async function answerJob(service: JobService, job: LlmQueueWorkerParams, appLocale: string): Promise<string> {
  const call = firstCall(job.payload, appLocale)
  const generate = continueWriting(job, (next) => callModel(service, job, next))
  if (call.op === 'enhance' && call.prompt) {
    const text = await (call.eachPart ? answerEachPart : answerFromParts)({ service, job, generate }, call)
    if (text !== null) return text
  }
  return writeAnswer(generate, call)
}

/**
 * A job runs again from its start after a meeting or a file has taken the model from it, maybe after many minutes. What
 * it had written by then is taken as it is, for as long as the same is asked: another context cuts a transcript elsewhere.
 */
function continueWriting({ written, onToken }: LlmQueueWorkerParams, generate: Generate): Generate {
  let taken = 0
  return async (call) => {
    const { system, prompt } = call
    const earlier = written[taken]
    if (earlier && earlier.system === system && earlier.prompt === prompt) {
      taken++
      if (call.isStreamed) onToken(earlier.text)
      return earlier.text
    }
    const text = await generate(call)
    written.splice(taken++, Number.POSITIVE_INFINITY, { system, prompt, text })
    return text
  }
}

function firstCall(payload: LlmJobPayload, appLocale: string): ModelCall {
  const outputLanguage = resolveOutputLanguage(payload, appLocale) ?? undefined
  const system = outputLanguage ? withOutputLanguageRule(systemOf(payload), outputLanguage) : payload.system
  return { ...payload, outputLanguage, system, isStreamed: true }
}

/** The service leaves out its default instructions once it is given any, so the language rule must bring them along. */
function systemOf({ op, system, prompt }: LlmJobPayload): string | undefined {
  if (op === 'ask') return system || DEFAULT_ASK_SYSTEM_PROMPT
  return system || (prompt ? undefined : ENHANCE_SYSTEM_PROMPT)
}

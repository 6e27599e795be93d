/** The jobs that pages ask for. */
import type { LocalLlmRunRequest, LocalLlmRunResult } from '@bridge/namespaces/offline/transcribe'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { UserId } from '@shared/ids'
import { GLOBAL_USER } from '@shared/models/llm-job'
import type { LlmJobResult } from './job'
import type { OfflineLLMQueue } from './queue'

const log = createLogger('offline:llm:cancel')

const OUT_OF_TIME = FAILURE_SENTENCES.languageModelTooSlow
const TEST_PROMPT = 'In one short sentence, say that you are ready to summarise meetings.'
const TEST_MAX_TOKENS = 128
const QUESTION_THOUGHT_TOKENS = 1024

/**
 * The budget begins when the model reads the prompt. Neither the wait behind other jobs counts nor the loading of the
 * model, which takes a minute from a slow disk. A job that was put back gets all of it again.
 */
export async function runPageJob(
  queue: OfflineLLMQueue,
  userId: UserId,
  request: LocalLlmRunRequest,
): Promise<LocalLlmRunResult> {
  const { jobId, runBudgetMs, ...fields } = request
  // Left to itself a model thinks for minutes, which no time budget of a page allows.
  const payload = { ...fields, thoughtTokens: fields.op === 'ask' && !runBudgetMs ? QUESTION_THOUGHT_TOKENS : 0 }
  let ownJobId = ''
  let budget: NodeJS.Timeout | undefined
  const unsubscribe = queue.on('job-update', ({ jobId, type }) => {
    if (jobId !== ownJobId || !runBudgetMs) return
    if (type === 'generation-progress') {
      budget ??= setTimeout(() => queue.cancel(ownJobId, userId, { failWith: OUT_OF_TIME }), runBudgetMs).unref()
    } else if (type === 'requeued') {
      clearTimeout(budget)
      budget = undefined
    }
  })
  const onJobId = (id: string) => {
    ownJobId = id
  }
  const result = await queue.enqueueAndAwait({ userId, source: 'transcript-chat', payload, jobId, onJobId })
  clearTimeout(budget)
  unsubscribe()
  return toReply(result)
}

export async function runTestJob(
  queue: OfflineLLMQueue,
  userId: UserId,
  llmModelId: string,
  jobId?: string,
): Promise<LocalLlmRunResult> {
  const payload = {
    llmModelId,
    op: 'complete',
    prompt: TEST_PROMPT,
    maxTokens: TEST_MAX_TOKENS,
    thoughtTokens: 0,
  } as const
  return toReply(await queue.enqueueAndAwait({ userId, source: 'settings-test-llm', payload, jobId }))
}

export function cancelPageJob(queue: OfflineLLMQueue, jobId: string): boolean {
  const owner = queue.getStatus(jobId)?.userId
  if (!owner) return false
  if (isVisibleToCurrentUser(owner)) return queue.cancel(jobId, owner)
  log.warn(`refused: job ${jobId} belongs to another user`)
  return false
}

export function isVisibleToCurrentUser(jobOwner: string): boolean {
  return jobOwner === GLOBAL_USER || jobOwner === getCurrentUserId()
}

function toReply(result: LlmJobResult): LocalLlmRunResult {
  if (result.ok) return { ok: true, text: result.text, elapsedMs: result.elapsedMs }
  return { ok: false, error: result.error, ...(result.error === OUT_OF_TIME && { timedOut: true }) }
}

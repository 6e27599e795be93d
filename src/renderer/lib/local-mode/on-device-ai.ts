/** The one way in which a page asks the on-device language model, and how long it may take. */
import type { LocalLlmRunRequest, LocalLlmRunResult } from '@bridge/namespaces/offline/transcribe'
import { desktop } from '@renderer/lib/desktop'
import type { Unsubscribe } from '@shared/events'
import { MINUTE, SECOND } from '@shared/time/durations'

const DEFAULT_LOCAL_LLM_TIMEOUT_MS = MINUTE
const LOCAL_LLM_TIMEOUT_MAX_MS = 90 * SECOND
const LOCAL_LLM_CPU_ROUTE_TIMEOUT_MULTIPLIER = 4
const LOCAL_LLM_CPU_ROUTE_TIMEOUT_MAX_MS = 5 * MINUTE

const LOCAL_LLM_TIMEOUT_BASE_MS = 30 * SECOND
const LOCAL_LLM_TIMEOUT_PER_500_CHARS_MS = 2 * SECOND

type LocalLlmRunOptions = Omit<LocalLlmRunRequest, 'runBudgetMs'>

interface LocalLlmBridge {
  llmRun(request: LocalLlmRunRequest): Promise<LocalLlmRunResult>
  llmCancel(jobId: string): Promise<unknown>
}

interface Route {
  /** While a recording holds the graphics card the model runs on the processor, many times slower. */
  cpuRouted?: boolean
}

export class LocalLlmTimeoutError extends Error {
  override name = 'LocalLlmTimeoutError'

  constructor(readonly budgetMs: number) {
    super(`The on-device model timed out after ${budgetMs} ms`)
  }
}

export function computeLocalLlmTimeoutMs(promptLength: number, route: Route = {}): number {
  const characters = Number.isFinite(promptLength) ? Math.max(0, promptLength) : 0
  return budgetOn(route, LOCAL_LLM_TIMEOUT_BASE_MS + Math.ceil(characters / 500) * LOCAL_LLM_TIMEOUT_PER_500_CHARS_MS)
}

export function newLocalLlmJobId(): string {
  return crypto.randomUUID()
}

/**
 * Calls back with all that a job has written so far. A job that a recording interrupts writes everything anew.
 * Returns what ends it.
 */
export function followLocalLlmText(jobId: string, onText: (text: string) => void): Unsubscribe {
  const { transcribe } = desktop.offline
  let written = ''
  const show = (text: string) => {
    written = text
    onText(text)
  }
  // The pieces of all jobs reach every window.
  const stopReading = transcribe.onLlmChunk((piece) => {
    if (piece.jobId === jobId) show(written + piece.chunk)
  })
  const stopWatching = transcribe.onLlmQueueEvent((event) => {
    if (event.jobId === jobId && event.type === 'requeued') show('')
  })
  return () => {
    stopReading()
    stopWatching()
  }
}

/** The main process keeps the time, from the moment the model reads: waiting for others or its loading costs nothing. */
export async function runLocalLlmWithBudget(
  bridge: LocalLlmBridge,
  request: LocalLlmRunOptions,
  budgetMs = DEFAULT_LOCAL_LLM_TIMEOUT_MS,
  {
    signal,
    priority = request.priority ?? 'background',
  }: { signal?: AbortSignal } & Pick<LocalLlmRunOptions, 'priority'> = {},
): Promise<LocalLlmRunResult> {
  const jobId = request.jobId ?? newLocalLlmJobId()
  const cancel = () => void bridge.llmCancel(jobId).catch(() => {})
  const running = bridge.llmRun({ ...request, jobId, priority, runBudgetMs: budgetMs })
  // After the request: a cancel that came first would find no job, and the job would run.
  if (signal?.aborted) cancel()
  signal?.addEventListener('abort', cancel)
  try {
    const reply = await running
    if (!reply.ok && reply.timedOut) throw new LocalLlmTimeoutError(budgetMs)
    return reply
  } finally {
    signal?.removeEventListener('abort', cancel)
  }
}

function budgetOn({ cpuRouted }: Route, ms: number): number {
  return cpuRouted
    ? Math.min(ms * LOCAL_LLM_CPU_ROUTE_TIMEOUT_MULTIPLIER, LOCAL_LLM_CPU_ROUTE_TIMEOUT_MAX_MS)
    : Math.min(ms, LOCAL_LLM_TIMEOUT_MAX_MS)
}

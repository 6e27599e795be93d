/*
 * Runs one model file in a worker and turns the worker's messages into promises. The worker is
 * requested as soon as the object is made, `load` then gives it the model, and `measure` and
 * `complete` put their work to it until `unload` kills it. Every request goes through `ask` with a
 * reader that picks out the reply it waits for.
 */
import { randomUUID } from 'node:crypto'
import { type LlmPromptInput, type LlmWorkerOutbound, llmWorker } from '@node/llm/protocol'
import { startWorker } from '@node/processes/worker'
import { MINUTE } from '@shared/time/durations'

const LOAD_TIMEOUT_MS = 5 * MINUTE
const CONTEXT_TOKENS = 16_384

/** One model in a worker process of its own. */
export class LoadedModel {
  readonly #worker = startWorker(llmWorker)

  constructor(readonly modelPath: string) {}

  get isRunning(): boolean {
    return this.#worker.isRunning
  }

  async load(threadCount: number, signal: AbortSignal): Promise<void> {
    const payload = {
      modelPath: this.modelPath,
      backend: 'auto',
      gpuLayers: { kind: 'fit' },
      threadCount,
      useMmap: true,
      contextBudget: { kind: 'auto' },
      fitContextSize: CONTEXT_TOKENS,
      warmupEnabled: false,
    } as const
    await this.#worker.ask({ type: 'load', payload }, replyOf('loaded'), { timeoutMs: LOAD_TIMEOUT_MS, signal })
  }

  measure(texts: string[], signal: AbortSignal) {
    const request = { type: 'measure', requestId: randomUUID(), texts } as const
    return this.#worker.ask(request, replyOf('measured'), { timeoutMs: MINUTE, signal })
  }

  /** Has no time limit: `signal` fires when nobody waits any more. */
  async complete(
    input: Omit<LlmPromptInput, 'jobId'>,
    signal: AbortSignal,
    onChunk?: (piece: string) => void,
  ): Promise<string> {
    const request = { type: 'prompt', payload: { ...input, jobId: randomUUID() } } as const
    // A chunk is handed on and then yields `undefined`, so the request stays open until `done`
    // brings the whole answer.
    const untilDone = (reply: LlmWorkerOutbound) => {
      if (reply.type === 'chunk') onChunk?.(reply.text)
      return replyOf('done')(reply)
    }
    return (await this.#worker.ask(request, untilDone, { timeoutMs: null, signal })).text
  }

  unload(): Promise<void> {
    return this.#worker.kill()
  }
}

/**
 * Makes the reader for one type of reply. An `error` message throws whatever type is awaited, and
 * a message of another type gives `undefined`, which means to keep waiting.
 */
function replyOf<Type extends LlmWorkerOutbound['type']>(type: Type) {
  return (reply: LlmWorkerOutbound) => {
    if (reply.type === 'error') throw new Error(reply.message)
    return reply.type === type ? (reply as Extract<LlmWorkerOutbound, { type: Type }>) : undefined
  }
}

import { randomUUID } from 'node:crypto'
import { availableParallelism } from 'node:os'
import { basename } from 'node:path'
import { Refusal } from '@cloud/http/refusal'
import { LocalContextTooSmallError } from '@node/llm/context-usage'
import { type LongInputCall, runLongInputEnhance } from '@node/llm/long-input/run-long-input'
import { type LlmPromptInput, type LlmWorkerOutbound, llmWorker } from '@node/llm/protocol'
import { startWorker } from '@node/processes/worker'
import { GATEWAY_MODEL_PREFIX, NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import type { LlmUsage } from '@shared/cloud/transcripts'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { withoutThoughts } from '@shared/summary/answer-text'
import { MINUTE } from '@shared/time/durations'

/** Above 0, so that a request which is repeated after a useless answer gets another one. */
const TEMPERATURE = 0.3

export interface LanguageModelOptions {
  threadCount?: number
  /** The model is unloaded after this long without a job. */
  idleMs?: number
}

interface LanguageJob {
  prompt: string
  /** As it stands in `prompt`. When it is too long for the model, it is read in parts. */
  transcript: string
  system?: string
  /** How much the model may think first. Without it, it answers at once. */
  thoughtTokens?: number
  /** Gets the answer in pieces while it is written. Notes on the parts of a long transcript are left out. */
  onChunk?(piece: string): void
  /** Gets what each request to the model has read and written: a long transcript takes several. */
  onUsage?(usage: LlmUsage): void
}

const THOUGHT_TAG_BEGINNING = /<(t(h(i(nk?)?)?)?)?$/i

const LOAD_TIMEOUT_MS = 5 * MINUTE
const CONTEXT_TOKENS = 16_384

/** What one user's requests are answered with. */
export interface UserLanguageModel {
  /** Throws the `Refusal` of a service without a model. */
  requireName(): string
  /** Rejects with a `Refusal`. */
  write(job: LanguageJob, signal: AbortSignal): Promise<string>
}

/** The service's language models. They run one job at a time, and one of them is loaded only while there is work. */
export class LanguageModel {
  #loaded: LoadedModel | null = null
  #lastJob: Promise<unknown> = Promise.resolve()
  #openJobs = 0
  #idleTimer: NodeJS.Timeout | undefined
  readonly #stopped = new AbortController()

  /** `findModels` returns paths. The first is for users who have chosen none, or one that is gone. */
  constructor(
    private readonly findModels: () => string[],
    private readonly options: LanguageModelOptions = {},
    private readonly getChoice: (userId: string) => string | undefined = () => undefined,
  ) {}

  /** The names of the models' files. */
  get names(): string[] {
    return this.findModels().map(nameOf)
  }

  get isAvailable(): boolean {
    return this.findModels().length > 0
  }

  /** `picked` is what the person has picked for this one request, with the application's prefix. */
  of(userId: string, picked?: string): UserLanguageModel {
    const findPath = () => this.#requirePath([picked?.replace(GATEWAY_MODEL_PREFIX, ''), this.getChoice(userId)])
    return {
      requireName: () => nameOf(findPath()),
      write: (job, signal) => this.#write(job, findPath, signal),
    }
  }

  /** A new job would have to wait. */
  get isBusy(): boolean {
    return this.#openJobs > 0
  }

  #write(job: LanguageJob, findPath: () => string, signal: AbortSignal): Promise<string> {
    this.#openJobs++
    const result = this.#lastJob
      .then(() => this.#run(job, findPath, AbortSignal.any([signal, this.#stopped.signal])))
      .finally(() => this.#openJobs--)
    this.#lastJob = result.catch(() => {})
    return result
  }

  async stop(): Promise<void> {
    this.#stopped.abort()
    await this.#lastJob
    await this.#unload()
  }

  async #run(job: LanguageJob, findPath: () => string, signal: AbortSignal): Promise<string> {
    // Given up while it waited. The model stays for the next job.
    if (signal.aborted) throw toRefusal(signal.reason)
    clearTimeout(this.#idleTimer)
    try {
      const answer = await generate(await this.#load(findPath(), signal), job, signal)
      this.#idleTimer = setTimeout(() => void this.#unload(), this.options.idleMs ?? MINUTE).unref()
      return answer
    } catch (error) {
      // The worker may still be writing, or be broken.
      await this.#unload()
      if (!signal.aborted) console.warn('[Cloud] the language model failed:', error)
      throw toRefusal(error)
    }
  }

  #requirePath(wanted: (string | undefined)[]): string {
    const installed = this.findModels()
    const chosen = wanted.flatMap((name) => installed.find((path) => nameOf(path) === name) ?? [])
    const modelPath = chosen[0] ?? installed[0]
    if (modelPath) return modelPath
    throw new Refusal(409, NO_LANGUAGE_MODEL, FAILURE_SENTENCES.cloudModelMissing)
  }

  async #load(modelPath: string, signal: AbortSignal): Promise<LoadedModel> {
    if (this.#loaded?.isRunning && this.#loaded.modelPath === modelPath) return this.#loaded
    await this.#unload()
    const model = new LoadedModel(modelPath)
    this.#loaded = model
    // Half of the cores stay free for the application, which may be transcribing.
    await model.load(this.options.threadCount ?? Math.ceil(availableParallelism() / 2), signal)
    return model
  }

  async #unload(): Promise<void> {
    clearTimeout(this.#idleTimer)
    const model = this.#loaded
    this.#loaded = null
    await model?.unload()
  }
}

function nameOf(modelPath: string): string {
  return basename(modelPath, '.gguf')
}

async function generate(model: LoadedModel, job: LanguageJob, signal: AbortSignal): Promise<string> {
  const run = async (call: Partial<LongInputCall> & { prompt: string }) => {
    const { prompt, maxTokens, thoughtTokens = 0, kind = 'final' } = call
    const pieces = kind === 'final' && job.onChunk ? forwardAnswer(job.onChunk) : null
    const input = { prompt, system: job.system, maxTokens, thoughtTokens, temperature: TEMPERATURE }
    const answer = await model.complete(input, signal, pieces?.add)
    pieces?.end()
    if (job.onUsage) {
      const { counts } = await model.measure([(job.system ?? '') + prompt, answer], signal)
      const [inputTokens = 0, outputTokens = 0] = counts
      job.onUsage({ model: nameOf(model.modelPath), inputTokens, outputTokens })
    }
    return withoutThoughts(answer)
  }
  const measure = (texts: string[]) => model.measure(texts, signal)
  const result = await runLongInputEnhance({ thoughtTokens: 0, ...job }, { measure, run })
  return result?.text ?? run(job)
}

function toRefusal(error: unknown): Refusal {
  if (error instanceof Refusal) return error
  if (error instanceof LocalContextTooSmallError) {
    return new Refusal(413, 'TOO_LARGE', FAILURE_SENTENCES.cloudModelTooSmall)
  }
  return new Refusal(502, 'LANGUAGE_MODEL_FAILED', FAILURE_SENTENCES.cloudModelStopped)
}

/** For an answer that is not what was asked for. `reason` says what is wrong with it. */
export function unusableAnswer(reason?: string): Refusal {
  return new Refusal(502, 'LANGUAGE_MODEL_FAILED', FAILURE_SENTENCES.cloudModelUnusable, { reason })
}

/** Passes a model's pieces on without its thoughts. What may be the beginning of one waits for the next piece. */
export function forwardAnswer(send: (piece: string) => void) {
  let written = ''
  let sentLength = 0
  const sendRestOf = (answer: string) => {
    if (answer.length <= sentLength) return
    send(answer.slice(sentLength))
    sentLength = answer.length
  }
  return {
    add(piece: string): void {
      written += piece
      sendRestOf(withoutThoughts(written).replace(THOUGHT_TAG_BEGINNING, ''))
    },
    end: () => sendRestOf(withoutThoughts(written)),
  }
}

/** One model in a worker process of its own. */
class LoadedModel {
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

function replyOf<Type extends LlmWorkerOutbound['type']>(type: Type) {
  return (reply: LlmWorkerOutbound) => {
    if (reply.type === 'error') throw new Error(reply.message)
    return reply.type === type ? (reply as Extract<LlmWorkerOutbound, { type: Type }>) : undefined
  }
}

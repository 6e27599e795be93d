import { availableParallelism } from 'node:os'
import { basename } from 'node:path'
import { Refusal } from '@cloud/http/refusal'
import { LocalContextTooSmallError } from '@node/llm/context-usage'
import { type LongInputCall, runLongInputEnhance } from '@node/llm/long-input/run-long-input'
import { NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import { errorMessage } from '@shared/errors'
import { withoutThoughts } from '@shared/summary/answer-text'
import { MINUTE } from '@shared/time/durations'
import { forwardAnswer } from './answer-pieces'
import { LoadedModel } from './loaded-model'

/** Above 0, so that a request which is repeated after a useless answer gets another one. */
const TEMPERATURE = 0.3

export interface LanguageModelOptions {
  threadCount?: number
  /** The model is unloaded after this long without a job. */
  idleMs?: number
}

export interface LanguageJob {
  prompt: string
  /** As it stands in `prompt`. When it is too long for the model, it is read in parts. */
  transcript: string
  system?: string
  /** Gets the answer in pieces while it is written. Notes on the parts of a long transcript are left out. */
  onChunk?(piece: string): void
}

/** The service's language model. It runs one job at a time, and is loaded only while there is work. */
export class LanguageModel {
  #loaded: LoadedModel | null = null
  #lastJob: Promise<unknown> = Promise.resolve()
  #openJobs = 0
  #idleTimer: NodeJS.Timeout | undefined
  readonly #stopped = new AbortController()

  constructor(
    private readonly findModel: () => string | null,
    private readonly options: LanguageModelOptions = {},
  ) {}

  get isAvailable(): boolean {
    return this.findModel() !== null
  }

  /** The name of the model's file. Throws the `Refusal` of a service without a model. */
  requireName(): string {
    return basename(this.#requirePath(), '.gguf')
  }

  /** A new job would have to wait. */
  get isBusy(): boolean {
    return this.#openJobs > 0
  }

  /** Rejects with a `Refusal`. */
  write(job: LanguageJob, signal: AbortSignal): Promise<string> {
    this.#openJobs++
    const result = this.#lastJob
      .then(() => this.#run(job, AbortSignal.any([signal, this.#stopped.signal])))
      .finally(() => this.#openJobs--)
    this.#lastJob = result.catch(() => {})
    return result
  }

  async stop(): Promise<void> {
    this.#stopped.abort()
    await this.#lastJob
    await this.#unload()
  }

  async #run(job: LanguageJob, signal: AbortSignal): Promise<string> {
    // Given up while it waited. The model stays for the next job.
    if (signal.aborted) throw toRefusal(signal.reason)
    clearTimeout(this.#idleTimer)
    try {
      const answer = await generate(await this.#load(signal), job, signal)
      this.#idleTimer = setTimeout(() => void this.#unload(), this.options.idleMs ?? MINUTE).unref()
      return answer
    } catch (error) {
      // The worker may still be writing, or be broken.
      await this.#unload()
      throw toRefusal(error)
    }
  }

  #requirePath(): string {
    const modelPath = this.findModel()
    if (modelPath) return modelPath
    const sentence = 'Cloud AI runs on this computer and has no language model. Download one in Settings, Local Mode.'
    throw new Refusal(409, NO_LANGUAGE_MODEL, sentence)
  }

  async #load(signal: AbortSignal): Promise<LoadedModel> {
    const modelPath = this.#requirePath()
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

async function generate(model: LoadedModel, job: LanguageJob, signal: AbortSignal): Promise<string> {
  const run = async ({ prompt, maxTokens, kind = 'final' }: Partial<LongInputCall> & { prompt: string }) => {
    const pieces = kind === 'final' && job.onChunk ? forwardAnswer(job.onChunk) : null
    const input = { prompt, system: job.system, maxTokens, thoughtTokens: 0, temperature: TEMPERATURE }
    const answer = withoutThoughts(await model.complete(input, signal, pieces?.add))
    pieces?.end()
    return answer
  }
  const measure = (texts: string[]) => model.measure(texts, signal)
  const result = await runLongInputEnhance({ ...job, thoughtTokens: 0 }, { measure, run })
  return result?.text ?? run(job)
}

function toRefusal(error: unknown): Refusal {
  if (error instanceof Refusal) return error
  if (error instanceof LocalContextTooSmallError) {
    const sentence =
      'The language model has too little memory for this text. Choose a smaller one in Settings, Local Mode.'
    return new Refusal(413, 'TOO_LARGE', sentence)
  }
  return new Refusal(502, 'LANGUAGE_MODEL_FAILED', `The language model failed: ${errorMessage(error)}`)
}

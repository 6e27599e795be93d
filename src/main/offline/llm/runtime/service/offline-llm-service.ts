import { existsSync } from 'node:fs'
import { runInBackground } from '@main/background'
import { createLogger } from '@node/log'
import { collapseRepetitions } from '@node/speech/repetition'
import { Emitter } from '@shared/events'
import type {
  EffectiveBackendSnapshot,
  LlmContextTruncationWarning,
  LlmLoadFailure,
} from '@shared/models/language-model'
import { readTuningSettings, resolveQwen3EnrichDeterministic } from '@shared/models/tuning'
import { askPrompt } from '@shared/summary/ask-prompt'
import { DAY, MINUTE } from '@shared/time/durations'
import type { GpuArbiter } from '../sharing/gpu-arbiter'
import { addLlmBreadcrumb } from './breadcrumb'
import type { LoadEnvironment } from './load-settings'
import { ModelLoader, type ServiceDeps } from './model-loader'
import {
  DEFAULT_ASK_SYSTEM_PROMPT,
  ENHANCE_SYSTEM_PROMPT,
  enhancePrompt,
  REFINE_SYSTEM_PROMPT,
  refinePrompt,
} from './prompts'
import { type GenerationOptions, runJob } from './run-job'
import { disposedError, type LlmWorkerClient, type TokenCounts } from './worker-client'

const log = createLogger('LLM')

const DEFAULT_IDLE_UNLOAD_MINUTES = 10
/** A timer that is set for more than 24 days fires at once. */
const LONGEST_IDLE_MS = 24 * DAY

export interface ServiceEnvironment extends LoadEnvironment {
  arbiter: GpuArbiter
}

export type ServiceEvents = {
  loaded: [snapshot: EffectiveBackendSnapshot]
  'context-truncation': [warning: LlmContextTruncationWarning]
}

/**
 * Runs one model file: loads it on first use and unloads it when idle. Get it from the `LlmServiceSlot`.
 *
 * A cancelled call rejects with a message that contains "aborted". One that was ended by `dispose` rejects with the
 * code `LLM_DISPOSED`.
 */
export class OfflineLLMService extends Emitter<ServiceEvents> {
  readonly modelPath: string
  readonly #loader: ModelLoader
  #lastJob: Promise<unknown> = Promise.resolve()
  #openJobs = 0
  #generatingOn: LlmWorkerClient | null = null
  #idleTimer: NodeJS.Timeout | undefined
  #isClosed = false

  constructor(
    deps: ServiceDeps,
    private readonly environment: ServiceEnvironment,
  ) {
    super()
    if (!existsSync(deps.modelPath)) throw new Error(`OfflineLLMService: model file not found: ${deps.modelPath}`)
    this.modelPath = deps.modelPath
    this.#loader = new ModelLoader(deps, environment, (snapshot) => this.emit('loaded', snapshot))
  }

  async ensureLoaded(): Promise<void> {
    await this.#getClient()
  }

  /** Calls run one after the other. */
  async complete(prompt: string, options: GenerationOptions = {}): Promise<string> {
    const previous = this.#lastJob
    const job = this.#generateAfter(previous, prompt, options)
    this.#lastJob = Promise.allSettled([previous, job]).then(() => {})
    return job
  }

  /** Writes a summary. A given `prompt` is sent as it is, and should hold the transcript. */
  enhance(transcript: string, { prompt, ...options }: GenerationOptions & { prompt?: string } = {}): Promise<string> {
    const isDeterministic = resolveQwen3EnrichDeterministic(readTuningSettings(this.environment.readers.getSetting))
    const temperature = options.temperature ?? (isDeterministic ? 0 : undefined)
    if (prompt) return this.complete(prompt, { ...options, temperature, transcript })

    const cleaned = cleanTranscript(transcript)
    const system = options.system ?? ENHANCE_SYSTEM_PROMPT
    return this.complete(enhancePrompt(cleaned), { ...options, temperature, system, transcript: cleaned })
  }

  ask(transcript: string, question: string, options: GenerationOptions = {}): Promise<string> {
    const cleaned = cleanTranscript(transcript)
    const system = options.system ?? DEFAULT_ASK_SYSTEM_PROMPT
    return this.complete(askPrompt(cleaned, question), { ...options, system, transcript: cleaned })
  }

  /** Fixes punctuation and capitals. */
  refine(rawText: string, options: GenerationOptions = {}): Promise<string> {
    return this.complete(refinePrompt(rawText), { ...options, system: options.system ?? REFINE_SYSTEM_PROMPT })
  }

  /** Loads the model if needed. `signal` ends the wait, not the load. */
  async measureTokens(texts: string[], signal?: AbortSignal): Promise<TokenCounts> {
    const client = await unlessAborted(() => this.#getClient(), signal)
    return client.measure(texts)
  }

  /** Frees the model's memory and fails whatever is under way. The next call loads it again. */
  async dispose(): Promise<void> {
    clearTimeout(this.#idleTimer)
    await this.#loader.unload()
  }

  /** `dispose` for good, so that a caller who still holds this service can't load a second model. */
  async close(): Promise<void> {
    this.#isClosed = true
    await this.dispose()
  }

  hasLoadedWorker(): boolean {
    return this.#loader.loaded !== null
  }

  /** Also while a job waits for the model to load. */
  isActive(): boolean {
    return this.#openJobs > 0
  }

  isLoadInFlight(): boolean {
    return this.#loader.loading !== null
  }

  async awaitLoadSettled(): Promise<void> {
    await this.#loader.loading?.catch(() => {})
  }

  isRoutedToCpuForLiveRecording(): boolean {
    return this.#loader.loaded?.isRoutedToCpu ?? false
  }

  getLastLoadFailure(): Readonly<LlmLoadFailure> | null {
    return this.#loader.backoff.lastFailure
  }

  /** For a retry that the person asked for. */
  clearLoadFailure(): void {
    this.#loader.backoff.clear()
  }

  async #getClient(): Promise<LlmWorkerClient> {
    if (this.#isClosed) throw disposedError()
    // A changed setting waits for the running generation.
    if (this.#generatingOn?.holdsModel) return this.#generatingOn
    clearTimeout(this.#idleTimer)
    const client = await this.#loader.load()
    this.#armIdleUnloadTimer()
    return client
  }

  async #generateAfter(previous: Promise<unknown>, prompt: string, options: GenerationOptions): Promise<string> {
    this.#openJobs++
    try {
      await unlessAborted(() => previous, options.signal)
      const client = await unlessAborted(() => this.#getClient(), options.signal)
      if (options.signal?.aborted) throw abortError()
      this.#generatingOn = client
      const onTruncation = (warning: LlmContextTruncationWarning) => this.#reportTruncation(warning)
      return await runJob(prompt, options, { client, arbiter: this.environment.arbiter, onTruncation }).finally(() => {
        this.#generatingOn = null
      })
    } finally {
      this.#openJobs--
      this.#armIdleUnloadTimer()
    }
  }

  #reportTruncation(warning: LlmContextTruncationWarning): void {
    log.warn(`a prompt of ${warning.promptTokens} tokens does not fit the context of ${warning.contextSize}`)
    addLlmBreadcrumb('llm_context_truncation', 'warning', { ...warning })
    this.emit('context-truncation', warning)
  }

  #armIdleUnloadTimer(): void {
    clearTimeout(this.#idleTimer)
    const setting = Number.parseFloat(this.environment.readers.getSetting('qwen3_idle_unload_min') ?? '')
    const minutes = Number.isNaN(setting) ? DEFAULT_IDLE_UNLOAD_MINUTES : setting
    if (minutes <= 0 || !this.hasLoadedWorker()) return
    this.#idleTimer = setTimeout(() => this.#unloadIfIdle(minutes), Math.min(LONGEST_IDLE_MS, minutes * MINUTE)).unref()
  }

  #unloadIfIdle(minutes: number): void {
    if (this.isActive() || !this.hasLoadedWorker()) return
    createLogger('LLM.idleUnload').info(
      `no inference for ${minutes} min; disposing local LLM worker to free model memory. Next request will lazy-reload.`,
    )
    addLlmBreadcrumb('qwen3_idle_unload', 'info', { idleWindowMin: minutes })
    runInBackground('[LLM.idleUnload] dispose', () => this.dispose())
  }
}

/** Line by line, because the line breaks tell the speakers apart and show where a long transcript may be cut. */
function cleanTranscript(transcript: string): string {
  return transcript.split('\n').map(collapseRepetitions).join('\n')
}

function unlessAborted<Result>(work: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const onAbort = () => reject(abortError())
    if (signal?.aborted) return onAbort()
    signal?.addEventListener('abort', onAbort)
    work()
      .then(resolve, reject)
      .finally(() => signal?.removeEventListener('abort', onAbort))
  })
}

/** The same message as the worker's, whatever reason the signal carries. */
function abortError(): Error {
  return new DOMException('This operation was aborted', 'AbortError')
}

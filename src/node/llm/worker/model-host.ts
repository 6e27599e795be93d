/*
 * Serves the parent's requests for one language model: loads it, answers prompts, counts tokens,
 * runs back-end probes and lets the model go. A load has to succeed before a prompt or a
 * measurement can, and a dispose takes the host back to its state before the load. Failures of a
 * load, a prompt or a measurement become replies, not exceptions. While an answer is being
 * written, other requests reach it through two pieces of shared state: an abort controller kept by
 * job id, and a yield deadline that is read between tokens.
 */
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import {
  CudaUnavailableError,
  type LlmLoadedOutput,
  type LlmLoadInput,
  type LlmPromptInput,
  type LlmWorkerInbound,
  type LlmWorkerOutbound,
} from '../protocol'
import { shouldYieldForLiveDecode, TOKEN_YIELD_SLEEP_MS } from '../token-yield'
import { generate } from './generate'
import { type LoadedModel, loadModel, release } from './load-model'
import { probeBackend, probeBinding } from './probes'

type Post = (reply: LlmWorkerOutbound) => void

const log = createLogger('llm-worker')

const NOT_LOADED = 'model not loaded'
/**
 * Reply to a load that finds a model in place. The zeros and the empty list do not describe that
 * model.
 */
const CACHED_ECHO: LlmLoadedOutput = {
  backend: 'cached',
  effectiveBackend: 'cached',
  deviceNames: [],
  gpuLayers: 0,
  vramSource: 'none',
  elapsedMs: 0,
}

/** Holds the worker's one model, and replies to each request of the parent. */
export class ModelHost {
  #loaded: LoadedModel | null = null
  #yieldUntilMs = 0
  /**
   * By job id, and only while the answer of that job is being generated.
   */
  readonly #jobs = new Map<string, AbortController>()

  async handle(request: LlmWorkerInbound, post: Post): Promise<void> {
    switch (request.type) {
      case 'load':
        return post(await this.#load(request.payload))
      case 'prompt':
        return post(await this.#prompt(request.payload, post))
      case 'cancel':
        // Posts nothing itself: the call that runs the prompt still sends the final reply. An id
        // that is not running is ignored.
        return this.#jobs.get(request.jobId)?.abort()
      case 'gpuYield':
        this.#yieldUntilMs = request.yieldUntilMs
        return
      case 'measure':
        return post({ type: 'measured', requestId: request.requestId, ...this.#measure(request.texts) })
      case 'dispose':
        await this.#dispose()
        return post({ type: 'disposed' })
      case 'probeBinding':
        return post({ type: 'bindingProbeResult', payload: await probeBinding(request.payload) })
      case 'probeBackend':
        return post({ type: 'backendProbeResult', payload: await probeBackend(request.payload) })
    }
  }

  async #load(input: LlmLoadInput): Promise<LlmWorkerOutbound> {
    if (this.#loaded) {
      log.info('load called while already loaded; emitting loaded echo')
      return { type: 'loaded', payload: CACHED_ECHO }
    }
    try {
      // Set only once the load has succeeded, so a failed one leaves the host empty and the next
      // load starts afresh.
      this.#loaded = await loadModel(input)
      return { type: 'loaded', payload: this.#loaded.output }
    } catch (error) {
      const stage = error instanceof CudaUnavailableError ? error.stage : undefined
      return { type: 'error', message: errorMessage(error), stage }
    }
  }

  async #prompt(input: LlmPromptInput, post: Post): Promise<LlmWorkerOutbound> {
    const { jobId } = input
    // Held in a local, because a dispose during the answer sets the field to null.
    const loaded = this.#loaded
    if (!loaded) return { type: 'error', jobId, message: NOT_LOADED }
    const controller = new AbortController()
    this.#jobs.set(jobId, controller)
    try {
      const answer = await generate(loaded, input, { controller, post, yieldGpu: () => this.#yieldGpu(loaded) })
      return { type: 'done', jobId, ...answer }
    } catch (error) {
      return { type: 'error', jobId, message: errorMessage(error) }
    } finally {
      this.#jobs.delete(jobId)
    }
  }

  /** Blocks on purpose: the binding submits the next token to the card only when its callback returns. */
  #yieldGpu({ output }: LoadedModel): void {
    if (!shouldYieldForLiveDecode(Date.now(), this.#yieldUntilMs, output.gpuLayers > 0)) return
    // Nothing else holds this new buffer, so no notify can end the wait early and it lasts the
    // full time.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, TOKEN_YIELD_SLEEP_MS)
  }

  /**
   * Counts keep the order of the texts. One text that fails drops all counts, but the context size
   * is still reported.
   */
  #measure(texts: string[]): { contextTokens: number; counts: number[]; error?: string } {
    if (!this.#loaded) return { contextTokens: 0, counts: [], error: NOT_LOADED }
    const { model, context } = this.#loaded
    try {
      return { contextTokens: context.contextSize, counts: texts.map((text) => model.tokenize(text).length) }
    } catch (error) {
      return { contextTokens: context.contextSize, counts: [], error: errorMessage(error) }
    }
  }

  async #dispose(): Promise<void> {
    for (const controller of this.#jobs.values()) controller.abort()
    const loaded = this.#loaded
    // Cleared before the release is awaited, so a request handled meanwhile finds no model instead
    // of one being freed.
    this.#loaded = null
    this.#yieldUntilMs = 0
    if (loaded) await release(loaded)
  }
}

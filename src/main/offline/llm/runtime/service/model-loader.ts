import type { LlmLoadedOutput } from '@node/llm/protocol'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { EffectiveBackendSnapshot } from '@shared/models/language-model'
import { addLlmBreadcrumb } from './breadcrumb'
import { isNativeCrash, LoadBackoff } from './load-backoff'
import { type LoadEnvironment, type LoadPlan, loadSignature, planLoad } from './load-settings'
import { disposedError, LlmWorkerClient } from './worker-client'

const log = createLogger('llm-worker')

export interface ServiceDeps {
  modelPath: string
  /** Another program than the built worker. */
  workerPath?: string
  loadTimeoutMs?: number
}

interface Loaded {
  client: LlmWorkerClient
  signature: string
  isRoutedToCpu: boolean
}

/** Starts, replaces and ends the worker of one model file. Two of its workers never run at once. */
export class ModelLoader {
  readonly backoff = new LoadBackoff()
  #client: LlmWorkerClient | null = null
  #loaded: Loaded | null = null
  #loading: Promise<LlmWorkerClient> | null = null
  /** Aborted, and replaced, by each `unload`. */
  #lifetime = new AbortController()

  constructor(
    private readonly deps: ServiceDeps,
    private readonly environment: LoadEnvironment,
    private readonly onLoaded: (snapshot: EffectiveBackendSnapshot) => void,
  ) {}

  get loaded(): Loaded | null {
    return this.#loaded?.client.holdsModel ? this.#loaded : null
  }

  get loading(): Promise<unknown> | null {
    return this.#loading
  }

  /** Callers share a load that is under way. */
  async load(): Promise<LlmWorkerClient> {
    if (this.#loading) return this.#loading
    if (this.loaded && this.#isCurrent(this.loaded)) return this.loaded.client

    const loading = this.#loadAnew(this.#lifetime.signal).finally(() => {
      if (this.#loading === loading) this.#loading = null
    })
    this.#loading = loading
    return loading
  }

  /** Fails a load that is under way. Resolves when the worker is gone. */
  async unload(): Promise<void> {
    this.#lifetime.abort(disposedError())
    this.#lifetime = new AbortController()
    this.#loading = null
    await this.#client?.dispose()
  }

  /** False when a setting has changed, or the transcription that kept the model off the graphics card has ended. */
  #isCurrent({ signature, isRoutedToCpu }: Loaded): boolean {
    const { readers } = this.environment
    if (isRoutedToCpu && !readers.isLocalTranscriptionActive()) return false
    return signature === loadSignature(this.deps.modelPath, readers)
  }

  /** A model that crashes on the processor too is to blame itself. */
  #blamesGraphics({ settingBackend, input }: LoadPlan, error: unknown): boolean {
    if (settingBackend !== 'auto' || !isNativeCrash(error)) return false
    const wasOnGraphics = input.gpuLayers.kind !== 'cpu'
    this.environment.avoidsGraphics = wasOnGraphics
    if (!wasOnGraphics) return false
    log.warn('the load crashed; trying it on the processor')
    addLlmBreadcrumb('qwen3_load_crash_retried_on_cpu', 'warning', { error: errorMessage(error) })
    return true
  }

  async #loadAnew(signal: AbortSignal): Promise<LlmWorkerClient> {
    const { modelPath, workerPath, loadTimeoutMs } = this.deps
    const signature = loadSignature(modelPath, this.environment.readers)
    this.backoff.assertMayLoad(signature)
    await this.#client?.dispose()
    const plan = await planLoad(modelPath, this.environment)
    signal.throwIfAborted()

    const client = new LlmWorkerClient(workerPath)
    this.#client = client
    const output = await client.load(plan.input, loadTimeoutMs).catch(async (error: unknown) => {
      await client.dispose()
      if (plan.input.cudaBundle && (await this.environment.cuda?.recordFailedLoad(error))) return null
      if (this.#blamesGraphics(plan, error)) return null
      this.backoff.recordLoadFailure(error, signature)
      throw error
    })
    // The next plan leaves out what has failed.
    if (!output) return this.#loadAnew(signal)
    this.backoff.clear()
    this.#loaded = { client, signature, isRoutedToCpu: plan.isRoutedToCpu }
    if (!this.#isCurrent(this.#loaded)) return this.#loadAnew(signal)
    const snapshot = toSnapshot(plan, output)
    const wasAvoided = this.environment.avoidsGraphics && plan.settingBackend === 'auto'
    this.onLoaded(wasAvoided ? { ...snapshot, mismatchReason: FAILURE_SENTENCES.languageModelDriverCrashed } : snapshot)
    return client
  }
}

function toSnapshot({ settingBackend }: LoadPlan, output: LlmLoadedOutput): EffectiveBackendSnapshot {
  const { effectiveBackend, deviceNames, gpuLayers, vramMb, vramSource, mismatchReason, elapsedMs } = output
  log.info(`loaded on ${effectiveBackend} with ${gpuLayers} GPU layers in ${elapsedMs}ms`)
  return {
    settingBackend,
    effectiveBackend: effectiveBackend === 'cached' ? 'unknown' : effectiveBackend,
    deviceNames,
    gpuLayers,
    vramMbDetected: vramMb,
    vramSource,
    mismatchReason,
    capturedAt: Date.now(),
  }
}

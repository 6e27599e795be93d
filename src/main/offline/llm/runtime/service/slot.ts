import { createLogger } from '@node/log'
import { Emitter } from '@shared/events'
import type { EffectiveBackendSnapshot } from '@shared/models/language-model'
import { addLlmBreadcrumb } from './breadcrumb'
import type { ServiceDeps } from './model-loader'
import { OfflineLLMService, type ServiceEnvironment, type ServiceEvents } from './offline-llm-service'
import { disposedError } from './worker-client'

const log = createLogger('offline-llm-service')

/**
 * Holds the application's one `OfflineLLMService`, and passes on its events. Changes run one after the other, so two
 * models never hold memory at the same time.
 */
export class LlmServiceSlot extends Emitter<ServiceEvents> {
  #service: OfflineLLMService | null = null
  #lastChange: Promise<unknown> = Promise.resolve()
  #snapshot: EffectiveBackendSnapshot | null = null
  #isClosed = false

  constructor(private readonly environment: ServiceEnvironment) {
    super()
  }

  peekGlobalOfflineLLMService(): OfflineLLMService | null {
    return this.#service
  }

  /** For what a person asks for: the memory that a load lacked may be free by now. */
  forgetFailedLoad(): void {
    this.#service?.clearLoadFailure()
  }

  /** The file of the model that is in memory. */
  getLoadedModelPath(): string | null {
    return this.#service?.hasLoadedWorker() ? this.#service.modelPath : null
  }

  /** Null before the first load. */
  getLatestEffectiveBackend(): EffectiveBackendSnapshot | null {
    return this.#snapshot
  }

  /** Ends the service of another model first, and with it that model's running job. Does not load. */
  getOrSwitchOfflineLLMService(deps: ServiceDeps): Promise<OfflineLLMService> {
    return this.#serialiseGlobalSlot(() => this.#switchTo(deps))
  }

  /** For a warm-up: returns null rather than end a job on another model. */
  switchUnlessBusy(deps: ServiceDeps): Promise<OfflineLLMService | null> {
    return this.#serialiseGlobalSlot(async () => {
      const other = this.#service?.modelPath === deps.modelPath ? null : this.#service
      await other?.awaitLoadSettled()
      return other?.isActive() ? null : this.#switchTo(deps)
    })
  }

  /** Frees the graphics card for speech recognition. Returns whether there was a service. */
  disposeGlobalOfflineLLMService(): Promise<boolean> {
    // A switch that is ahead of us would wait for this load, and keep a meeting from starting for minutes.
    if (this.#service?.isLoadInFlight()) void this.#service.close()
    return this.#serialiseGlobalSlot(async () => {
      if (this.#service) log.info(`GPU-handoff dispose: freeing ${this.#service.modelPath} VRAM before transcription`)
      return this.#empty()
    })
  }

  /** Lets go of a model file that is about to be moved or deleted. Returns whether it was in use. */
  disposeLLMCacheForPath(modelPath: string): Promise<boolean> {
    return this.#serialiseGlobalSlot(async () => this.#service?.modelPath === modelPath && this.#empty())
  }

  /** At quit. */
  async close(): Promise<void> {
    this.#isClosed = true
    await this.#empty()
  }

  async #switchTo(deps: ServiceDeps): Promise<OfflineLLMService> {
    const current = this.#service
    if (current?.modelPath === deps.modelPath) return current
    if (current) {
      await current.awaitLoadSettled()
      log.info(`model-switch dispose: ${current.modelPath} -> ${deps.modelPath}`)
      addLlmBreadcrumb('llm_singleton_model_switch', 'info', { from: current.modelPath, to: deps.modelPath })
      await this.#empty()
    }
    if (this.#isClosed) throw disposedError()

    const service = new OfflineLLMService(deps, this.environment)
    service.on('context-truncation', (warning) => this.emit('context-truncation', warning))
    service.on('loaded', (snapshot) => {
      this.#snapshot = snapshot
      this.emit('loaded', snapshot)
    })
    this.#service = service
    return service
  }

  async #empty(): Promise<boolean> {
    const service = this.#service
    this.#service = null
    await service?.close()
    return service !== null
  }

  #serialiseGlobalSlot<Result>(change: () => Promise<Result>): Promise<Result> {
    const result = this.#lastChange.then(change)
    this.#lastChange = result.catch(() => {})
    return result
  }
}

/** Installs and updates the speech engine, one install at a time. */
import { getSetting } from '@main/database/settings'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import type { Hardware } from '@main/offline/hardware/hardware'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { Emitter, type Listenable } from '@shared/events'
import type { EngineChoice, EngineProgress, EngineVariant, InstalledEngine } from '@shared/models/engine'
import { getPinnedEngineVersion, resolveDownloadVariant } from './builds'
import { installBuild, removeInstallLeftovers } from './install-build'
import {
  getInstalledEngineVersion,
  getInstalledVariant,
  isBundledMacEngineStale,
  isEngineUpdateAvailable,
  UNKNOWN_VERSION,
  writeMeta,
} from './meta'
import { getEngineBinaryPath, getInPlaceEngineDir, isEngineInstalled } from './paths'

export interface EngineManagerDeps {
  hardware: Pick<Hardware, 'detectHardware'>
  activity: Pick<LocalTranscriptionActivity, 'isLocalTranscriptionActive' | 'onLocalTranscriptionIdle'>
}

type EngineEvents = {
  progress: [progress: EngineProgress]
  complete: [engine: InstalledEngine]
  error: [failure: { error: string }]
}

const log = createLogger('whisper-engine')

export class EngineManager {
  readonly #events = new Emitter<EngineEvents>()
  readonly engineEvents: Listenable<EngineEvents> = this.#events
  readonly #stopped = new AbortController()
  #inFlight: Promise<InstalledEngine> | null = null
  #cleanUp: Promise<void> | null = null

  constructor(private readonly deps: EngineManagerDeps) {}

  /** Without a choice, the stored one counts. A call during an install gets that install's result. */
  install(choice?: EngineChoice): Promise<InstalledEngine> {
    return this.#runAlone(async () => {
      if (getInPlaceEngineDir()) return describeInstalled('metal')
      if (getShell().app.platform === 'darwin') return this.#installEngine('metal')
      if (choice === 'cpu' || choice === 'cuda-12.4') return this.#installEngine(choice)
      const variant = await resolveDownloadVariant(choice ?? getSetting('whisper_engine_variant'), () =>
        this.#hasGraphicsCard(),
      )
      return this.#installEnginePreferringGpu(variant)
    })
  }

  /** Returns the program's path. */
  async ensureEngineInstalled(): Promise<string> {
    return isEngineInstalled() && !isBundledMacEngineStale() ? getEngineBinaryPath() : (await this.install()).binaryPath
  }

  /** On macOS the engine is never downloaded: it comes with the application. */
  async updateEngineIfNeeded(): Promise<void> {
    if (!isEngineInstalled() || getShell().app.platform === 'darwin') return
    const installed = getInstalledEngineVersion()
    if (installed === null) return writeMeta(UNKNOWN_VERSION)
    if (!isEngineUpdateAvailable(installed)) return
    log.info(`Installed ${installed} differs from pinned ${getPinnedEngineVersion()}, updating...`)
    await this.#runAlone(() => this.#installEngine(getInstalledVariant() ?? 'cpu'))
  }

  /** Removes what an install left that was killed. */
  async removeLeftovers(): Promise<void> {
    if (this.#inFlight) return
    this.#cleanUp = removeInstallLeftovers()
    await this.#cleanUp
  }

  /** Cancels the install that is under way. */
  async stop(): Promise<void> {
    this.#stopped.abort()
    await this.#inFlight?.catch(() => {})
  }

  #runAlone(install: () => Promise<InstalledEngine>): Promise<InstalledEngine> {
    this.#inFlight ??= this.#runAndAnnounce(install).finally(() => {
      this.#inFlight = null
    })
    return this.#inFlight
  }

  async #runAndAnnounce(install: () => Promise<InstalledEngine>): Promise<InstalledEngine> {
    try {
      await this.#cleanUp
      const installed = await install()
      this.#events.emit('complete', installed)
      return installed
    } catch (error) {
      log.error('the install failed:', error)
      this.#events.emit('error', { error: errorMessage(error) })
      throw error
    }
  }

  async #installEnginePreferringGpu(variant: EngineVariant): Promise<InstalledEngine> {
    try {
      return await this.#installEngine(variant)
    } catch (error) {
      if (variant !== 'vulkan' || this.#stopped.signal.aborted) throw error
      return this.#fallBackToProcessor(errorMessage(error))
    }
  }

  async #fallBackToProcessor(reason: string): Promise<InstalledEngine> {
    log.warn(`graphics card build failed to install; installing the processor build: ${reason}`)
    const data = { reason, platform: getShell().app.platform }
    addBreadcrumb({
      category: 'whisper_engine',
      message: 'whisper_vulkan_install_fell_back_to_cpu',
      level: 'warning',
      data,
    })
    try {
      return { ...(await this.#installEngine('cpu')), gpuFallbackReason: reason }
    } catch (error) {
      const gpuReason = reason.replace(/\.$/, '')
      throw new Error(
        `Engine install failed. Graphics card build: ${gpuReason}. Processor build: ${errorMessage(error)}`,
      )
    }
  }

  async #installEngine(variant: EngineVariant): Promise<InstalledEngine> {
    const { signal } = this.#stopped
    await installBuild(variant, {
      signal,
      onProgress: (progress) => this.#events.emit('progress', progress),
      whenUnused: () => this.#whenUnused(),
    })
    return describeInstalled(variant)
  }

  async #hasGraphicsCard(): Promise<boolean> {
    const { hasAccelerator, gpu } = await this.deps.hardware.detectHardware()
    return hasAccelerator && gpu !== null
  }

  async #whenUnused(): Promise<void> {
    const { activity } = this.deps
    const { signal } = this.#stopped
    signal.throwIfAborted()
    // A first install replaces nothing, and a job that asked for it may already count as running.
    if (!isEngineInstalled() || !activity.isLocalTranscriptionActive()) return
    await new Promise<void>((resolve) => {
      const finish = () => {
        unsubscribe()
        signal.removeEventListener('abort', finish)
        resolve()
      }
      const unsubscribe = activity.onLocalTranscriptionIdle(finish)
      signal.addEventListener('abort', finish)
    })
    return this.#whenUnused()
  }
}

function describeInstalled(variant: EngineVariant): InstalledEngine {
  return { binaryPath: getEngineBinaryPath(), version: getInstalledEngineVersion() ?? UNKNOWN_VERSION, variant }
}

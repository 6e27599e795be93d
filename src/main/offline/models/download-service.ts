import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { deleteModelState, getModelState, markModelFailed } from '@main/database/models/model-states'
import { changeSetting } from '@main/settings'
import { getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { OfflineModelManifest } from '@shared/models/catalogue'
import {
  MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT,
  type ModelDownloadComplete,
  type ModelDownloadFailure,
  type ModelDownloadProgress,
  type ModelDownloadQueue,
} from '@shared/models/model-state'
import { toDownloadFailure } from './download-failure'
import { locateModelsDir, probeFolder, resolveModelsDir } from './folder'
import { fetchManifest, readStoredManifest, storeManifest } from './manifest'
import { type DownloadDeps, ModelDownload } from './model-download'
import { removePart } from './part-file'
import { isUsable } from './ready-models'
import { reconcileMissingModelFiles, reconcileStrandedDownloads, restoreReachableModelFiles } from './sweeps'

export interface ModelDownloadDeps extends DownloadDeps {
  /** The address of the catalogue files, where it is not our own service. */
  manifestFolder?: string
}

interface Events {
  progress: [progress: ModelDownloadProgress]
  complete: [model: ModelDownloadComplete]
  error: [failure: ModelDownloadFailure]
  cancelled: [model: { modelId: string }]
  'queue-updated': [downloads: ModelDownloadQueue]
  manifest: [manifest: OfflineModelManifest]
  'folder-availability': [isAvailable: boolean]
  /** The rows were compared with the files, as after a move of the folder. */
  'files-checked': []
}

interface Wanted {
  modelId: string
  fresh: boolean
}

/** Frees a model that is about to be deleted. Returns false when a job needs it. */
type ReleaseModel = (modelId: string, filePath: string) => Promise<boolean>

const STORED_MANIFEST_NAME = 'models-manifest.json'

const log = createLogger('ModelDownloadService')

/** Keeps the catalogue, and downloads its files one at a time, first come, first served. */
export class ModelDownloadService extends Emitter<Events> {
  #isModelsDirAvailable = true
  #manifest?: OfflineModelManifest
  /** Of an earlier run. It stands in until a fetch succeeds, and every download tries that first. */
  #storedManifest?: OfflineModelManifest
  #refresh?: Promise<OfflineModelManifest>
  #active: { modelId: string; controller: AbortController; ended: Promise<void> } | null = null
  #queue: Wanted[] = []
  #releaseModel?: ReleaseModel
  readonly #quit = new AbortController()

  constructor(private readonly deps: ModelDownloadDeps) {
    super()
  }

  /** When the fetch fails, returns the catalogue of the last one, also of an earlier run. */
  refreshManifest(): Promise<OfflineModelManifest> {
    this.#refresh ??= this.#fetchOrRecallManifest().finally(() => {
      this.#refresh = undefined
    })
    return this.#refresh
  }

  getCachedManifest(): OfflineModelManifest | undefined {
    return this.#manifest ?? this.#storedManifest
  }

  /**
   * Resolves when the download is complete or cancelled, or at once when it has to wait. A model that is ready is
   * only downloaded again with `fresh`.
   */
  startDownload(modelId: string, fresh = false): Promise<void> {
    if (this.#quit.signal.aborted) return Promise.resolve()
    if (!this.#active) return this.#activate({ modelId, fresh })
    if (this.#active.modelId === modelId && !this.#active.controller.signal.aborted) return this.#active.ended
    if (!this.getQueue().includes(modelId)) this.#queue.push({ modelId, fresh })
    this.#emitQueue()
    return Promise.resolve()
  }

  cancel(modelId: string): boolean {
    if (this.#active?.modelId !== modelId) return false
    this.#active.controller.abort()
    return true
  }

  removeFromQueue(modelId: string): boolean {
    if (!this.getQueue().includes(modelId)) return false
    this.#queue = this.#queue.filter((waiting) => waiting.modelId !== modelId)
    this.#emitQueue()
    return true
  }

  getQueue(): string[] {
    return this.#queue.map(({ modelId }) => modelId)
  }

  getActiveModelId(): string | null {
    return this.#active?.modelId ?? null
  }

  /** Whether its download runs or waits for its turn. */
  isInProgress(modelId: string): boolean {
    return this.#active?.modelId === modelId || this.getQueue().includes(modelId)
  }

  /** Ends its download too. Returns whether there was anything to delete; throws `MODEL_IN_USE` while a job needs it. */
  async deleteModel(modelId: string): Promise<boolean> {
    const wasQueued = this.removeFromQueue(modelId)
    const wasActive = this.cancel(modelId)
    if (wasActive) await this.#active?.ended.catch(() => {})
    const filePath = getModelState(getDatabase(), modelId)?.file_path
    if (filePath) {
      if ((await this.#releaseModel?.(modelId, filePath)) === false) {
        throw new AppError('MODEL_IN_USE', FAILURE_SENTENCES.modelInUse)
      }
      // The row of a model on an absent drive keeps its path while a new download goes to the current folder.
      const inCurrentFolder = join(this.getModelsDir(), basename(filePath))
      await Promise.all([rm(filePath, { force: true }), removePart(filePath), removePart(inCurrentFolder)])
    }
    const hadRow = deleteModelState(getDatabase(), modelId)
    this.#emitQueue()
    return hadRow || wasQueued || wasActive
  }

  /** For the later area that knows which model is loaded. */
  setReleaseModel(release: ReleaseModel): void {
    this.#releaseModel = release
  }

  reconcileStrandedDownloads(): string[] {
    return reconcileStrandedDownloads(getDatabase(), (id) => this.isInProgress(id))
  }

  getModelsDir(): string {
    return locateModelsDir().dir
  }

  /** Stores the choice. Refused while a download runs. */
  setModelsDir(folder: string): boolean {
    if (this.#active) return false
    changeSetting('offline_models_dir', resolveModelsDir(getUserDataDir(), folder).isDefault ? '' : folder)
    this.recheckModelsDir()
    return true
  }

  isModelsDirAvailable(): boolean {
    return this.#isModelsDirAvailable
  }

  /** Probes the folder, fails the models whose files are gone, and restores those whose drive is back. */
  recheckModelsDir(): boolean {
    const db = getDatabase()
    const { dir, isDefault } = locateModelsDir()
    const probe = probeFolder(dir, { create: isDefault })
    if (probe.available !== this.#isModelsDirAvailable) {
      if (!probe.available) log.warn(`the models folder is not available: ${probe.reason}`)
      this.#isModelsDirAvailable = probe.available
      this.emit('folder-availability', probe.available)
    }
    const changed = [...reconcileMissingModelFiles(db), ...restoreReachableModelFiles(db)]
    if (changed.length > 0) this.#emitQueue()
    this.emit('files-checked')
    return probe.available
  }

  /** A running download keeps its part file, and is found as interrupted at the next start. */
  async stop(): Promise<void> {
    this.#queue = []
    this.#quit.abort()
    this.#active?.controller.abort()
    await Promise.allSettled([this.#active?.ended, this.#refresh])
  }

  async #fetchOrRecallManifest(): Promise<OfflineModelManifest> {
    const path = join(getUserDataDir(), STORED_MANIFEST_NAME)
    try {
      const manifest = await fetchManifest({ folder: this.deps.manifestFolder, signal: this.#quit.signal })
      if (JSON.stringify(manifest) !== JSON.stringify(this.#manifest)) await storeManifest(path, manifest)
      this.#manifest = manifest
      this.emit('manifest', manifest)
      return manifest
    } catch (error) {
      this.#storedManifest ??= (await readStoredManifest(path)) ?? undefined
      const last = this.getCachedManifest()
      if (!last) throw error
      log.warn(`using the last catalogue: ${errorMessage(error)}`)
      return last
    }
  }

  #activate(wanted: Wanted): Promise<void> {
    const controller = new AbortController()
    // Begins a moment later, so that its first event finds it active.
    const ended = Promise.resolve()
      .then(() => this.#download(wanted, controller.signal))
      .finally(() => this.#startNext())
    this.#active = { modelId: wanted.modelId, controller, ended }
    this.#emitQueue()
    return ended
  }

  #startNext(): void {
    this.#active = null
    if (this.#quit.signal.aborted) return
    const next = this.#queue.shift()
    if (next) {
      runInBackground(`[ModelDownloadService] the download of ${next.modelId}`, () => this.#activate(next))
    } else {
      runInBackground('[ModelDownloadService] the sweep', () => this.reconcileStrandedDownloads())
      this.#emitQueue()
    }
  }

  async #download({ modelId, fresh }: Wanted, signal: AbortSignal): Promise<void> {
    let download: ModelDownload | undefined
    try {
      this.recheckModelsDir()
      const row = getModelState(getDatabase(), modelId)
      if (isUsable(row) && !fresh) {
        return this.emit('complete', { modelId, filePath: row.file_path, sha256: row.sha256_actual ?? '' })
      }
      const { version, models } = this.#manifest ?? (await this.refreshManifest())
      const entry = models.find(({ id }) => id === modelId)
      if (!entry) throw new AppError('not_in_manifest', `The model ${modelId} is not in manifest ${version}.`)
      if (!this.#isModelsDirAvailable) throw new AppError('folder_unavailable', MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT)

      const onProgress = (progress: ModelDownloadProgress) => this.emit('progress', progress)
      const modelsDir = this.getModelsDir()
      download = new ModelDownload(this.deps, { entry, manifestVersion: version, modelsDir, fresh, signal, onProgress })
      await download.run()
      this.emit('complete', { modelId, filePath: download.filePath, sha256: entry.sha256 })
    } catch (error) {
      if (this.#quit.signal.aborted) return
      if (!signal.aborted) throw await this.#fail(modelId, error, download)
      await download?.recordCancel()
      this.emit('cancelled', { modelId })
    }
  }

  async #fail(modelId: string, error: unknown, download?: ModelDownload): Promise<AppError> {
    const failure = toDownloadFailure(error)
    const { code, message } = failure
    log.warn(`${modelId} failed (${code}): ${message}`)
    try {
      if (download) await download.recordFailure(error, message)
      else if (code !== 'not_in_manifest' && !getModelState(getDatabase(), modelId)?.sha256_actual) {
        markModelFailed(getDatabase(), modelId, message)
      }
    } catch (writeError) {
      log.error(`the failure of ${modelId} was not stored:`, writeError)
    }
    this.emit('error', { modelId, error: message, code })
    return failure
  }

  #emitQueue(): void {
    this.emit('queue-updated', { queue: this.getQueue(), active: this.getActiveModelId() })
  }
}

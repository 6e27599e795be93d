import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { type DownloadOptions, downloadFile } from '@main/cloud/download'
import { getDatabase } from '@main/database/connection'
import {
  deleteModelState,
  getModelState,
  markModelChecking,
  markModelDownloading,
  markModelFailed,
  markModelReady,
  updateDownloadProgress,
  upsertModelState,
} from '@main/database/models/model-states'
import { createLogger } from '@node/log'
import { renameWithRetry } from '@node/rename-with-retry'
import { AppError, errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import type { OfflineModelEntry, OfflineModelKind } from '@shared/models/catalogue'
import {
  MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT,
  type ModelDownloadProgress,
  type OfflineModelStateRow,
} from '@shared/models/model-state'
import { assertDiskSpace, isHostUnreachable } from './download-failure'
import { type FreeBytesReader, isSameFile, isSamePath, readFreeBytes } from './folder'
import { assertModelMagic, beginPart, partPathOf, removePart, resumableBytes } from './part-file'
import { isUsable } from './ready-models'

export interface DownloadDeps {
  /** Rejects when the file is no model of that kind. */
  smokeTest(path: string, kind: OfflineModelKind, signal: AbortSignal): Promise<void>
  readFreeBytes?: FreeBytesReader
  timing?: Pick<DownloadOptions, 'stallMs' | 'backoffMs'>
}

interface DownloadRequest {
  entry: OfflineModelEntry
  manifestVersion: string
  modelsDir: string
  fresh: boolean
  signal: AbortSignal
  onProgress(progress: ModelDownloadProgress): void
}

const log = createLogger('ModelDownloadService')

/** One download of one model, from the free-space check to its row. After a failure or a cancel, call its `record…`. */
export class ModelDownload {
  readonly filePath: string
  readonly #earlierRow: OfflineModelStateRow | null
  /** A working model keeps its row and its file until the new file has passed every check. */
  readonly #replacesWorkingModel: boolean
  /** What an earlier download left. */
  #resumedBytes = 0
  #hasStarted = false

  constructor(
    private readonly deps: DownloadDeps,
    private readonly request: DownloadRequest,
  ) {
    this.filePath = join(request.modelsDir, request.entry.filename)
    this.#earlierRow = getModelState(getDatabase(), request.entry.id)
    this.#replacesWorkingModel = isUsable(this.#earlierRow)
  }

  async run(): Promise<void> {
    const { entry, signal } = this.request
    await this.#prepare()
    await downloadFile(entry.url, partPathOf(this.filePath), {
      ...this.deps.timing,
      signal,
      sizeBytes: entry.size_bytes,
      sha256: entry.sha256,
      resume: this.#resumedBytes > 0,
      onProgress: (bytes) => this.#report(bytes),
    })
    await assertModelMagic(this.filePath)
    await this.#smokeTest()
    signal.throwIfAborted()
    await this.#install()
  }

  async recordCancel(): Promise<void> {
    await this.#cleanUp(removePart(this.filePath))
    if (!this.#keepEarlierModel()) deleteModelState(getDatabase(), this.request.entry.id)
  }

  /** A broken network must not cost the gigabytes that have arrived: they stay, and Retry resumes them. */
  async recordFailure(error: unknown, errorText: string): Promise<void> {
    const { id, size_bytes, sha256 } = this.request.entry
    const willBeResumed = !this.#replacesWorkingModel && (!this.#hasStarted || isHostUnreachable(error))
    const keepsPart = willBeResumed && (await resumableBytes(this.filePath, sha256)) > 0
    if (!keepsPart) await this.#cleanUp(removePart(this.filePath))
    if (this.#keepEarlierModel()) return
    if (keepsPart) markModelFailed(getDatabase(), id, errorText)
    else
      upsertModelState(getDatabase(), { model_id: id, state: 'failed', total_bytes: size_bytes, error_text: errorText })
  }

  /** Returns whether there was one: a working model, or one that comes back with its drive. */
  #keepEarlierModel(): boolean {
    const row = this.#earlierRow
    if (!row?.sha256_actual || row.error_text !== MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT) return this.#replacesWorkingModel
    upsertModelState(getDatabase(), row)
    return true
  }

  async #prepare(): Promise<void> {
    const { entry, modelsDir, fresh } = this.request
    // Retry always asks for a fresh start. But a failed row only has a part file when that is worth resuming.
    const mayResume = !fresh || this.#earlierRow?.state === 'failed'
    const foundBytes = mayResume ? await resumableBytes(this.filePath, entry.sha256) : 0
    this.#resumedBytes = foundBytes <= entry.size_bytes ? foundBytes : 0
    if (this.#resumedBytes === 0) await beginPart(this.filePath, entry.sha256)
    const freeBytes = await (this.deps.readFreeBytes ?? readFreeBytes)(modelsDir)
    assertDiskSpace(entry.size_bytes - this.#resumedBytes, freeBytes)

    const earlierPath = this.#earlierPathElsewhere()
    if (earlierPath) await this.#cleanUp(removePart(earlierPath))
    if (!this.#replacesWorkingModel) this.#markDownloading()
    this.#hasStarted = true
  }

  #markDownloading(): void {
    const { entry, manifestVersion } = this.request
    markModelDownloading(getDatabase(), {
      model_id: entry.id,
      downloaded_bytes: this.#resumedBytes,
      total_bytes: entry.size_bytes,
      sha256_expected: entry.sha256,
      manifest_version: manifestVersion,
      file_path: this.filePath,
    })
  }

  #report(downloadedBytes: number): void {
    const { id: modelId, size_bytes: totalBytes } = this.request.entry
    if (!this.#replacesWorkingModel) this.#storeProgress(downloadedBytes)
    this.request.onProgress({ modelId, downloadedBytes, totalBytes, percent: (downloadedBytes / totalBytes) * 100 })
  }

  /** An error from here would be taken for a dropped connection. A full disk is reported by the next write of the file. */
  #storeProgress(downloadedBytes: number): void {
    const { id, size_bytes } = this.request.entry
    try {
      updateDownloadProgress(getDatabase(), id, downloadedBytes)
      if (downloadedBytes === size_bytes) markModelChecking(getDatabase(), id, 'verifying')
    } catch (error) {
      log.warn(`the progress of ${id} was not stored: ${errorMessage(error)}`)
    }
  }

  async #smokeTest(): Promise<void> {
    const { entry, signal } = this.request
    if (!this.#replacesWorkingModel) markModelChecking(getDatabase(), entry.id, 'smoke_testing')
    await this.deps.smokeTest(partPathOf(this.filePath), entry.kind, signal).catch((cause: unknown) => {
      const reason = `smoke-test load failed: ${errorMessage(cause)}`
      const message = fillMainString(FAILURE_SENTENCES.modelDoesNotOpen, { reason })
      throw new AppError('smoke_test_failed', message, { cause })
    })
  }

  async #install(): Promise<void> {
    const { entry } = this.request
    await renameWithRetry(partPathOf(this.filePath), this.filePath)
    if (this.#replacesWorkingModel) this.#markDownloading()
    markModelReady(getDatabase(), entry.id, this.filePath, entry.sha256)
    await this.#cleanUp(removePart(this.filePath))
    const earlierPath = this.#earlierPathElsewhere()
    if (earlierPath && this.#replacesWorkingModel && !(await isSameFile(earlierPath, this.filePath))) {
      await this.#cleanUp(rm(earlierPath, { force: true }))
    }
  }

  #earlierPathElsewhere(): string | null {
    const path = this.#earlierRow?.file_path
    return path && !isSamePath(path, this.filePath) ? path : null
  }

  /** A file that cannot be removed does not change the outcome. */
  #cleanUp(removal: Promise<void>): Promise<void> {
    return removal.catch((error: unknown) => log.warn(`a file of ${this.request.entry.id} was not removed:`, error))
  }
}

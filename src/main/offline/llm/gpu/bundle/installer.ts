/*
 * Takes a manifest to a bundle on disk and reports the phases on the way. An install checks the
 * free space, downloads the archive into a work folder, unpacks it into a staging folder there,
 * moves the package into place, writes the record, and reads that back before the injected load
 * test runs. `cancel` and `pause` only abort the signal of the current run; the catch block of
 * `#install` cleans up and turns what was thrown into a result. Phases pass through `#report`,
 * which keeps the current state and thins out the events.
 */
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { type DownloadOptions, downloadFile } from '@main/cloud/download'
import { writeWholeFile } from '@main/files/whole-file'
import { type FreeBytesReader, readFreeBytes } from '@main/offline/models/folder'
import { getUserDataDir } from '@main/shell'
import type { LlmCudaBundleSpec, LlmCudaFailureStage } from '@node/llm/protocol'
import { AppError, errorCode, errorMessage, isCancelled, isDiskFull } from '@shared/errors'
import { Emitter } from '@shared/events'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import type { NvidiaInstallProgress } from '@shared/models/gpu'
import { SECOND } from '@shared/time/durations'
import { extractBundle } from './extract'
import {
  BINS_DIR,
  CUDA_BUNDLE_MARKER,
  type CudaBundleMarker,
  cudaBundleRoot,
  type InstalledCudaBundle,
  PACKAGE_DIR,
  readInstalledCudaBundle,
  withLockRetry,
} from './installed'
import type { CudaBundleManifest } from './manifest'

export interface BundleLoadTest {
  ok: boolean
  deviceNames: string[]
  stage?: LlmCudaFailureStage
  error?: string
  /** The card was in use, so the bundle stays untested. */
  skipped?: 'busy'
}

/**
 * The optional `cancelled` in the last form lets callers test `result.cancelled` on any failed
 * result, after which `code` and `message` are known to exist.
 */
export type CudaBundleInstallResult =
  | { ok: true; bundle: InstalledCudaBundle; test: BundleLoadTest }
  | { ok: false; cancelled: true }
  | { ok: false; cancelled?: undefined; code: string; message: string }

/**
 * The load test is handed in, so this class needs no model process of its own. Without
 * `readFreeBytes` the imported reader is used.
 */
interface InstallerDeps extends Pick<DownloadOptions, 'backoffMs' | 'stallMs'> {
  testLoad(bundle: LlmCudaBundleSpec): Promise<BundleLoadTest>
  readFreeBytes?: FreeBytesReader
}

const PROGRESS_INTERVAL_MS = SECOND / 5
const IDLE: NvidiaInstallProgress = { phase: 'idle', doneBytes: 0, totalBytes: 0 }

/**
 * Recognised by identity as the reason of an abort. A plain `cancel` aborts with another reason,
 * and only that one deletes the download.
 */
const PAUSED = new Error('Quorvel quits')

/** Downloads, checks, unpacks and tests a bundle, one at a time. A failed test does not undo the install. */
export class CudaBundleInstaller extends Emitter<{ progress: [progress: NvidiaInstallProgress] }> {
  #progress = IDLE
  /**
   * Puts the first report outside the interval, whatever the clock says.
   */
  #reportedAt = -Infinity
  /**
   * Set exactly while an install is under way; `isRunning`, `cancel` and the sharing of results
   * rest on it.
   */
  #run: { result: Promise<CudaBundleInstallResult>; controller: AbortController } | null = null

  constructor(private readonly deps: InstallerDeps) {
    super()
  }

  get isRunning(): boolean {
    return this.#run !== null
  }

  getProgress(): NvidiaInstallProgress {
    // A copy, so that a listener which changes it doesn't change the state kept here.
    return { ...this.#progress }
  }

  /** Never rejects. A call during an install gets that install's result. */
  install(manifest: CudaBundleManifest): Promise<CudaBundleInstallResult> {
    if (this.#run) return this.#run.result
    const controller = new AbortController()
    // The callback runs later, even if the work ends quickly, so it clears `#run` after the
    // assignment below and not before.
    const result = this.#install(manifest, controller.signal).finally(() => {
      this.#run = null
    })
    this.#run = { result, controller }
    return result
  }

  /** Returns false when nothing is being installed. */
  cancel(): boolean {
    // Only asks for the end. The run stays set until its cleanup is done, so this returns true
    // although the install has not stopped yet.
    this.#run?.controller.abort()
    return this.isRunning
  }

  /** At quit: the next install goes on with what has come. */
  pause(): void {
    this.#run?.controller.abort(PAUSED)
  }

  reset(): void {
    // Ignored during an install, whose progress would otherwise jump back to idle.
    if (!this.isRunning) this.#report(IDLE)
  }

  async #install(manifest: CudaBundleManifest, signal: AbortSignal): Promise<CudaBundleInstallResult> {
    const root = cudaBundleRoot(manifest.nodeLlamaCppVersion)
    const workDir = join(root, '.download')
    try {
      this.#report({ phase: 'checking', doneBytes: 0, totalBytes: 0 })
      await this.#assertDiskSpace(manifest)
      const archivePath = await this.#download(manifest, workDir, signal)
      await this.#extract(manifest, { archivePath, root, workDir, signal })

      // Read back from the disk instead of built from the manifest, so success means that a later
      // start will find the bundle too.
      const bundle = readInstalledCudaBundle(manifest.nodeLlamaCppVersion)
      if (!bundle) throw new AppError('extract_failed', 'The files of NVIDIA acceleration could not be read back.')
      this.#report({ phase: 'testing', doneBytes: 0, totalBytes: 0 })
      const { packageEntry, binsDir } = bundle
      // Its outcome is handed on in the result and doesn't decide whether the bundle counts as
      // installed.
      const test = await this.deps.testLoad({ packageEntry, binsDir })
      this.#report({ phase: 'installed', doneBytes: 0, totalBytes: 0 })
      return { ok: true, bundle, test }
    } catch (error) {
      // Half-unpacked files are of no use to a later try, while the download beside them may be.
      // Errors of the cleanup are swallowed so that they don't replace the real one.
      await rm(join(workDir, 'staging'), { recursive: true, force: true }).catch(() => {})
      // The signal is asked first, since an abort can surface as some other error from the step it
      // interrupted.
      if (signal.aborted || isCancelled(error)) {
        if (signal.reason !== PAUSED) await rm(workDir, { recursive: true, force: true }).catch(() => {})
        this.#report({ phase: 'cancelled', doneBytes: 0, totalBytes: 0 })
        return { ok: false, cancelled: true }
      }
      const { code, message } = explain(error)
      this.#report({ phase: 'failed', doneBytes: 0, totalBytes: 0, error: message })
      return { ok: false, code, message }
    }
  }

  async #assertDiskSpace({ archive, extractedSize }: CudaBundleManifest): Promise<void> {
    // Archive and unpacked files lie on the disk together until the work folder is removed, so
    // both sizes count.
    const neededBytes = archive.size + extractedSize
    const freeBytes = await (this.deps.readFreeBytes ?? readFreeBytes)(getUserDataDir())
    // Null means that the free space is not known, and that doesn't block the install.
    if (freeBytes === null || freeBytes >= neededBytes) return
    // Decimal gigabytes: 2,340,000,000 bytes are shown as 2.3.
    const gigabytes = (neededBytes / 1e9).toFixed(1)
    throw new AppError('disk_space', fillMainString(FAILURE_SENTENCES.nvidiaNoRoom, { gigabytes }))
  }

  /** A partial file is continued only when it is of this very archive, which the file beside it tells. */
  async #download({ archive }: CudaBundleManifest, workDir: string, signal: AbortSignal): Promise<string> {
    const path = join(workDir, `${posix.basename(archive.key)}.part`)
    const digestPath = `${path}.sha256`
    await mkdir(workDir, { recursive: true })
    const resume = (await readFile(digestPath, 'utf8').catch(() => '')).trim() === archive.sha256
    // Old bytes go before the new digest is written. The other way round, a crash in between would
    // leave bytes of one archive labelled with the digest of another.
    if (!resume) await rm(path, { force: true })
    await writeFile(digestPath, archive.sha256)

    this.#report({ phase: 'downloading', doneBytes: 0, totalBytes: archive.size })
    try {
      await downloadFile(archive.url, path, {
        signal,
        resume,
        sizeBytes: archive.size,
        sha256: archive.sha256,
        backoffMs: this.deps.backoffMs,
        stallMs: this.deps.stallMs,
        // The last report comes before the digest is compared.
        onProgress: (doneBytes, totalBytes) =>
          this.#report({ phase: doneBytes < archive.size ? 'downloading' : 'verifying', doneBytes, totalBytes }),
      })
    } catch (error) {
      // Complete but wrong bytes can't be continued, so both files go. After other errors they
      // stay, and the next install resumes from them.
      if (errorCode(error) === 'sha256_mismatch') {
        await Promise.all([path, digestPath].map((file) => rm(file, { force: true })))
      }
      throw error
    }
    return path
  }

  async #extract(
    manifest: CudaBundleManifest,
    place: { archivePath: string; root: string; workDir: string; signal: AbortSignal },
  ): Promise<void> {
    const { archivePath, root, workDir, signal } = place
    const { extractedSize: totalBytes, files, archive } = manifest
    const stagingDir = join(workDir, 'staging')
    // Leftovers of a run that was killed would make unpacking fail, as it refuses to write over
    // existing files.
    await rm(stagingDir, { recursive: true, force: true })
    this.#report({ phase: 'extracting', doneBytes: 0, totalBytes })
    await extractBundle(archivePath, stagingDir, files, {
      signal,
      onProgress: (doneBytes) => this.#report({ phase: 'extracting', doneBytes, totalBytes }),
    })

    const packageDir = join(root, PACKAGE_DIR)
    // The former package goes only after the new one has been unpacked in full. Both steps are
    // retried, because a worker that has just ended may still hold its files.
    await withLockRetry(() => rm(packageDir, { recursive: true, force: true }))
    await withLockRetry(() => rename(join(stagingDir, PACKAGE_DIR), packageDir))
    const marker: CudaBundleMarker = {
      nodeLlamaCppVersion: manifest.nodeLlamaCppVersion,
      files,
      archiveSha256: archive.sha256,
      extractedSize: totalBytes,
      installedAt: new Date().toISOString(),
      packageDir: PACKAGE_DIR,
      binsDir: BINS_DIR,
    }
    // Written last: this record is what makes the bundle count as installed, so it must not come
    // before the files it lists.
    await writeWholeFile(join(root, CUDA_BUNDLE_MARKER), JSON.stringify(marker))
    // The install is complete by now, so a work folder that can't be deleted doesn't turn it into
    // a failure.
    await rm(workDir, { recursive: true, force: true }).catch(() => {})
  }

  /** A new phase is reported at once, progress within one only now and then. */
  #report(progress: NvidiaInstallProgress): void {
    // Compared before the state is replaced. The state is replaced even when no event follows, so
    // `getProgress` is up to date between events.
    const isNewPhase = progress.phase !== this.#progress.phase
    this.#progress = progress
    if (!isNewPhase && performance.now() - this.#reportedAt < PROGRESS_INTERVAL_MS) return
    this.#reportedAt = performance.now()
    this.emit('progress', this.getProgress())
  }
}

/**
 * Errors that carry a code keep it with their own message. A full disk gets its own sentence, and
 * the rest is reported as a failed unpacking with the reason filled in.
 */
function explain(error: unknown): { code: string; message: string } {
  if (error instanceof AppError) return { code: error.code, message: error.message }
  if (isDiskFull(error)) return { code: 'disk_space', message: FAILURE_SENTENCES.downloadNoRoom }
  const message = fillMainString(FAILURE_SENTENCES.nvidiaNotUnpacked, { reason: errorMessage(error) })
  return { code: 'extract_failed', message }
}

/*
 * Decides whether a CUDA bundle can be offered on 64-bit Windows, installs or removes it, and
 * reports everything as one status object. Requests arrive through serve(); install, remove and
 * retry each end in #announce, which rebuilds the status with getStatus and broadcasts it, and
 * progress events of the installer do the same. The manifest that getStatus fetches stays in
 * #published, where installOffered picks it up. A successful install passes its load test through
 * #finish to the shared CudaRuntime, and #describeInstalled asks that same object for the active
 * failure.
 */
import { offlineGpuNvidiaAcceleration } from '@bridge/namespaces/offline/gpu-nvidia-acceleration'
import * as schemas from '@bridge/schemas/gpu'
import { getSetting } from '@main/database/settings'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { runBindingProbe } from '@main/offline/llm/gpu/backend-probe'
import { removeCudaBundleVersion, staleCudaBundleVersions } from '@main/offline/llm/gpu/bundle/installed'
import {
  type BundleLoadTest,
  CudaBundleInstaller,
  type CudaBundleInstallResult,
} from '@main/offline/llm/gpu/bundle/installer'
import {
  CUDA_BUNDLE_BASE_URL,
  decideCudaBundleOffer,
  fetchManifest,
  getBindingVersion,
  type PublishedCudaBundle,
} from '@main/offline/llm/gpu/bundle/manifest'
import type { CudaRuntime } from '@main/offline/llm/gpu/cuda-runtime'
import { detectNvidiaPresence } from '@main/offline/llm/gpu/runtime-check'
import type { LlmServiceSlot } from '@main/offline/llm/runtime/service/slot'
import { serve } from '@main/serve'
import { broadcast } from '@main/window/push'
import type { LlmCudaBundleSpec } from '@node/llm/protocol'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { NvidiaAccelerationStatus } from '@shared/models/gpu'
import { storeBackend } from './actions'

interface NvidiaNeeds {
  activity: Pick<LocalTranscriptionActivity, 'isLocalTranscriptionActive'>
  cuda: CudaRuntime
  slot: Pick<LlmServiceSlot, 'getLatestEffectiveBackend' | 'disposeGlobalOfflineLLMService'>
  /** Where the bundles are published, and how one is tried. */
  baseUrl?: string
  testBinding?: typeof runBindingProbe
}

const log = createLogger('nvidia-accel')

/** The optional download with which the language model uses CUDA on Windows. No method rejects. */
export class NvidiaAcceleration {
  readonly installer: CudaBundleInstaller
  /**
   * Undefined until the first fetch, then kept so that plain status requests need no network. Each
   * fetch replaces it, also with a result whose kind is not 'ok', so the kind must be checked
   * before the manifest is used.
   */
  #published?: PublishedCudaBundle

  constructor(private readonly needs: NvidiaNeeds) {
    this.installer = new CudaBundleInstaller({ testLoad: (bundle) => this.#testLoad(bundle) })
  }

  async getStatus(refresh = false): Promise<NvidiaAccelerationStatus> {
    const { cuda } = this.needs
    const { platform, arch } = cuda.system
    const platformSupported = platform === 'win32' && arch === 'x64'
    const bundle = cuda.getInstalledBundle()
    const version = getBindingVersion()
    // Elsewhere neither the card nor the driver is queried. The fixed values still give
    // decideCudaBundleOffer a complete input.
    const [nvidia, driverVersion] = platformSupported
      ? await Promise.all([detectNvidiaPresence(cuda.system), cuda.getDriverVersion()])
      : [{ detection: 'undetermined' as const }, null]
    // Without a refresh, the manifest is fetched just when it could matter: a driver is found, no
    // bundle is installed and nothing was fetched before. With a bundle installed, only refresh =
    // true fetches. No binding version means no fetch at all, since the manifest is looked up by
    // that version.
    if (platformSupported && version && (refresh || (!this.#published && driverVersion && !bundle))) {
      this.#published = await fetchManifest(version, this.needs.baseUrl ?? CUDA_BUNDLE_BASE_URL)
    }
    const offer = decideCudaBundleOffer({
      platform,
      arch,
      isInstalled: bundle !== null,
      version,
      nvidia: nvidia.detection,
      driverVersion,
      published: this.#published,
    })
    return {
      platformSupported,
      offer,
      install: this.installer.getProgress(),
      installed: await this.#describeInstalled(),
    }
  }

  async install(): Promise<NvidiaAccelerationStatus> {
    const result = await this.installOffered()
    // A skipped test counts as usable, because it says nothing against the bundle. A failed one
    // leaves the setting alone, and so does a null result. A user who chose 'cpu' keeps it; only
    // 'vulkan' is changed below.
    const isUsable = result?.ok && (result.test.ok || result.test.skipped)
    // Only the automatic choice takes CUDA from the bundle.
    if (isUsable && getSetting('qwen3_gpu_backend') === 'vulkan') storeBackend('auto')
    return this.#announce()
  }

  /** Null when nothing is offered; the status says why. */
  async installOffered(): Promise<CudaBundleInstallResult | null> {
    // The refresh comes first because it also renews #published, which the next lines read.
    const { offer } = await this.getStatus(true)
    if (offer.kind !== 'available' || this.#published?.kind !== 'ok') return null
    // Must be read before install() is called, which would make it true for everyone. A caller
    // that arrives during a running install gets a result too, but leaves #finish to the caller
    // that started it, so the test is recorded and reported once.
    const isJoined = this.installer.isRunning
    const result = await this.installer.install(this.#published.manifest)
    if (!isJoined) await this.#finish(result)
    return result
  }

  async remove(): Promise<NvidiaAccelerationStatus> {
    const version = getBindingVersion()
    // The order matters: unload, delete, then reset the installer's progress. If a step throws,
    // the later ones are left out and the status announced below shows what is really there.
    try {
      // On Windows the files of a loaded model can't be deleted.
      if (this.#isInUse()) await this.needs.slot.disposeGlobalOfflineLLMService()
      if (version) await removeCudaBundleVersion(version)
      this.installer.reset()
    } catch (error) {
      log.warn('remove failed:', error)
    }
    return this.#announce()
  }

  /** Forgets the failed start, so that the next load tries CUDA again. */
  async retry(): Promise<NvidiaAccelerationStatus> {
    this.needs.cuda.clearFailure()
    this.installer.reset()
    // Passing true fetches the manifest again, so a retry also sees a newly published bundle.
    return this.#announce(true)
  }

  serve(): Unsubscribe {
    const stops = [
      this.installer.on('progress', () => void this.#announce()),
      serve(offlineGpuNvidiaAcceleration, {
        status: { args: [schemas.statusRequest], run: (_, { refresh } = {}) => this.getStatus(refresh) },
        install: () => this.install(),
        cancel: () => this.installer.cancel(),
        remove: () => this.remove(),
        retry: () => this.retry(),
      }),
    ]
    // The progress listener goes first, so whatever pause() emits is no longer broadcast.
    return () => {
      for (const stop of stops) stop()
      this.installer.pause()
    }
  }

  /**
   * The caller gets the same object that the windows receive, so both show one state.
   */
  async #announce(refresh = false): Promise<NvidiaAccelerationStatus> {
    const status = await this.getStatus(refresh)
    broadcast(offlineGpuNvidiaAcceleration.onChanged, status)
    return status
  }

  async #describeInstalled(): Promise<NvidiaAccelerationStatus['installed']> {
    const { cuda } = this.needs
    const bundle = cuda.getInstalledBundle()
    if (!bundle) return null
    const setting = getSetting('qwen3_gpu_backend')
    // Any stored value other than 'vulkan' and 'cpu' is treated as the automatic choice.
    const choice = setting === 'vulkan' || setting === 'cpu' ? setting : 'auto'
    const failure = await cuda.getActiveFailure()
    const loaded = this.#isInUse() ? 'in_use' : 'pending'
    // Usage is picked by precedence: an explicit choice, then a failure, then whether CUDA is
    // loaded. With the setting 'cpu' and a recorded failure, usage is 'choice', yet the failure
    // field is still filled in.
    return {
      sizeBytes: bundle.extractedSize,
      installedAt: bundle.installedAt,
      usage: choice !== 'auto' ? 'choice' : failure ? 'failed' : loaded,
      choice,
      failure: failure && { stage: failure.stage, message: failure.message, at: failure.at },
    }
  }

  #isInUse(): boolean {
    return this.needs.slot.getLatestEffectiveBackend()?.effectiveBackend === 'cuda'
  }

  /** Never while a meeting is transcribed on this card. */
  async #testLoad(cudaBundle: LlmCudaBundleSpec): Promise<BundleLoadTest> {
    // Busy is reported as skipped and not as an error, so #recordTest stores no failure and
    // install() still treats the bundle as usable.
    if (this.needs.activity.isLocalTranscriptionActive()) return { ok: false, deviceNames: [], skipped: 'busy' }
    const probe = this.needs.testBinding ?? runBindingProbe
    const { ok, deviceNames, stage, error } = await probe({ backend: 'cuda', cudaBundle })
    return { ok, deviceNames, stage, error }
  }

  async #finish(result: CudaBundleInstallResult): Promise<void> {
    const breadcrumb = (message: string, level: 'info' | 'warning', data: Record<string, unknown>) =>
      addBreadcrumb({ category: 'offline_gpu', level, message, data })
    if (!result.ok) {
      // A cancelled install is a choice of the user, so it leaves neither a warning nor a
      // breadcrumb.
      if (result.cancelled) return
      const { code, message } = result
      log.warn(`install failed: ${code}: ${message}`)
      return breadcrumb('nvidia_accel_install_failed', 'warning', { code, message })
    }

    const { bundle, test } = result
    // The question marks are only for the log line. The breadcrumb reads test.error itself, which
    // stays undefined when there was no error.
    const { ok, deviceNames, skipped, stage = '?', error = '?' } = test
    const problem = skipped ? ` skipped=${skipped}` : ` stage=${stage} error=${error}`
    const devices = JSON.stringify(deviceNames)
    log.info(`installed ${bundle.root}; load test ok=${ok} devices=${devices}${ok ? '' : problem}`)
    // The test result is stored before old versions are deleted, so a failed deletion cannot lose
    // it. An error in here is only logged: the new bundle is installed, and the breadcrumb below
    // still says so.
    try {
      await this.#recordTest(test)
      for (const version of staleCudaBundleVersions(bundle.nodeLlamaCppVersion)) await removeCudaBundleVersion(version)
    } catch (failure) {
      log.warn('the install could not be completed:', errorMessage(failure))
    }
    breadcrumb('nvidia_accel_installed', ok ? 'info' : 'warning', { ok, skipped, devices, error: test.error })
  }

  async #recordTest({ ok, skipped, stage, error }: BundleLoadTest): Promise<void> {
    const { cuda } = this.needs
    // An earlier failure belongs to the bundle before this one, so it is dropped whatever the test
    // said. After a skipped test nothing is recorded and the next load may try CUDA.
    cuda.clearFailure()
    // The error uses || so that an empty text is replaced as well; the stage falls back only when
    // it is missing.
    if (!ok && !skipped) await cuda.recordFailure(stage ?? 'binding', error || 'CUDA did not load')
  }
}

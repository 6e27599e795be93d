/** The actions behind the buttons of the graphics card panel. Each ends with a result to show, and none rejects. */
import { getDatabase } from '@main/database/connection'
import { getModelState } from '@main/database/models/model-states'
import { getSetting } from '@main/database/settings'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import type { EngineManager } from '@main/offline/engine/manager'
import type { Hardware } from '@main/offline/hardware/hardware'
import {
  type BackendProbeOutcome,
  runBackendCapabilityProbe,
  runBindingProbe,
} from '@main/offline/llm/gpu/backend-probe'
import { MIN_CUDA_BUNDLE_DRIVER } from '@main/offline/llm/gpu/bundle/manifest'
import type { CudaRuntime } from '@main/offline/llm/gpu/cuda-runtime'
import { humanizeBackendLoadFailure } from '@main/offline/llm/gpu/selectability'
import { compareDottedVersions, probeCudaBundlePresence } from '@main/offline/llm/gpu/system'
import type { LlmServiceSlot } from '@main/offline/llm/runtime/service/slot'
import type { ModelDownloadService } from '@main/offline/models/download-service'
import { getReadyModelPath, listReadyModels } from '@main/offline/models/ready-models'
import { openExternalSafely } from '@main/programs/open-external'
import { changeSetting } from '@main/settings'
import { errorCode, errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { DriverVendor, GpuSetupAction, GpuSetupProgress, SetupResult } from '@shared/models/gpu'
import type { LlmBackend, LlmBackendChoice } from '@shared/models/language-model'
import { installedReplacedModel, llmToInstall } from '@shared/models/llm-upgrades'
import { recommendModelForHardware } from '@shared/models/recommended-llm'
import type { NvidiaAcceleration } from './nvidia-acceleration'
import { ensureVulkanRuntimeAvailable } from './vulkan-runtime'

export interface GpuSetupNeeds {
  activity: Pick<LocalTranscriptionActivity, 'isLocalTranscriptionActive'>
  hardware: Pick<Hardware, 'detectHardware'>
  models: ModelDownloadService
  slot: Pick<LlmServiceSlot, 'peekGlobalOfflineLLMService' | 'disposeGlobalOfflineLLMService'>
  cuda: CudaRuntime
  engine: Pick<EngineManager, 'ensureEngineInstalled' | 'engineEvents'>
  nvidia: NvidiaAcceleration
  probeBackends?: typeof runBackendCapabilityProbe
  probeBinding?: typeof runBindingProbe
}

export interface ActionRun {
  signal: AbortSignal
  report(progress: Omit<GpuSetupProgress, 'actionKind'>): void
}

export const CANCELLED: SetupResult = { ok: false, code: 'cancelled', message: 'Setup cancelled.' }

const BACKEND_LABELS: Record<LlmBackendChoice, string> = {
  auto: 'Automatic',
  cuda: 'CUDA',
  vulkan: 'Vulkan',
  metal: 'Metal',
  cpu: 'Processor',
}

const DRIVER_PAGES: Record<DriverVendor, { url: string; label: string; helperTool: string }> = {
  nvidia: { url: 'https://www.nvidia.com/en-us/drivers/', label: 'NVIDIA drivers', helperTool: 'NVIDIA App' },
  amd: {
    url: 'https://www.amd.com/en/support/download/drivers.html',
    label: 'AMD drivers',
    helperTool: 'AMD Auto-Detect and Install',
  },
  intel: {
    url: 'https://www.intel.com/content/www/us/en/support/detect.html',
    label: 'Intel drivers',
    helperTool: 'Intel Driver & Support Assistant',
  },
}

export async function runAction(
  action: Exclude<GpuSetupAction, { kind: 'auto-setup' }>,
  needs: GpuSetupNeeds,
  run: ActionRun,
): Promise<SetupResult> {
  switch (action.kind) {
    case 'install-vulkan-runtime':
      return installVulkanRuntime(needs, run)
    case 'install-backend':
      return installLlmBackend(action.backend, needs, run)
    case 'verify-cublas':
      run.report({ phase: 'checking' })
      return ensureCublasAvailable(needs.cuda)
    case 'install-recommended-model':
      return installRecommendedModel(needs, run)
    case 'probe-backends':
      return measureBackends(needs, run)
    case 'open-driver-url':
      return openDriverPage(action.vendor)
  }
}

export function installVulkanRuntime({ cuda }: GpuSetupNeeds, run: ActionRun, message?: string): Promise<SetupResult> {
  return ensureVulkanRuntimeAvailable(cuda.system, {
    signal: run.signal,
    onProgress: (progress) => run.report({ ...progress, ...percentOf(progress), step: 'runtime', message }),
  })
}

/** The choice is stored only once its library has loaded, so a back end that can't start changes nothing. */
export async function installLlmBackend(
  backend: LlmBackendChoice,
  { cuda, probeBinding = runBindingProbe }: GpuSetupNeeds,
  { report, signal }: ActionRun,
): Promise<SetupResult> {
  const previous = (getSetting('qwen3_gpu_backend') ?? 'auto') as LlmBackendChoice
  let deviceNames: string[] = []
  if (backend !== 'auto' && backend !== 'cpu') {
    report({ phase: 'verifying', step: 'backend', message: `Starting ${BACKEND_LABELS[backend]}...` })
    const probe = await probeBinding({ backend, cudaBundle: cuda.getInstalledBundle() ?? undefined }, { signal })
    if (signal.aborted) return CANCELLED
    if (!probe.ok) {
      const { message, detail: error } = humanizeBackendLoadFailure(backend, probe.error ?? 'unknown error', previous)
      return { ok: false, code: 'load_failed', message, detail: { backend, deviceNames: [], error } }
    }
    deviceNames = probe.deviceNames
  }
  report({ phase: 'persisting' })
  const stored = storeBackend(backend)
  if (!stored.ok) return stored
  const message = deviceNames.length > 0 ? `${BACKEND_LABELS[backend]} works: ${deviceNames.join(', ')}` : 'persisted'
  return { ...stored, message, detail: { backend, deviceNames } }
}

export function storeBackend(backend: LlmBackendChoice): SetupResult {
  try {
    changeSetting('qwen3_gpu_backend', backend)
    return { ok: true, code: 'set', message: 'persisted' }
  } catch (error) {
    return { ok: false, code: 'persist_failed', message: `Failed to persist setting: ${errorMessage(error)}` }
  }
}

export async function installRecommendedModel(
  { hardware, models }: GpuSetupNeeds,
  run: ActionRun,
): Promise<SetupResult & { modelId?: string }> {
  run.report({ phase: 'checking' })
  const { modelId, tier, reason } = recommendModelForHardware(await hardware.detectHardware())
  const manifest = await models.refreshManifest().catch(() => undefined)
  const isInManifest = (id: string) => Boolean(manifest?.models.some((entry) => entry.id === id))
  const wanted = llmToInstall(modelId, stateOf, isInManifest)
  run.report({ phase: 'downloading', step: 'model', message: `Recommended ${wanted} (${tier}). ${reason}` })
  return delegateModelDownload(wanted, models, run, { reason, tier })
}

/** An older model that is installed stands in for the one that replaces it. */
async function delegateModelDownload(
  modelId: string,
  models: ModelDownloadService,
  { signal, report }: ActionRun,
  detail: Record<string, unknown>,
): Promise<SetupResult & { modelId?: string }> {
  const id = installedReplacedModel(modelId, stateOf) ?? modelId
  const done = (code: string, message: string) => ({
    ok: true,
    code,
    message,
    detail: { ...detail, modelId: id },
    modelId: id,
  })
  if (getReadyModelPath(getDatabase(), id)) return done('already_installed', 'The language model is on this computer.')
  if (signal.aborted) return CANCELLED

  // One that was begun on the models page goes on when this action is cancelled.
  const isOurs = !models.isInProgress(id)
  const stops: Unsubscribe[] = []
  return new Promise<SetupResult & { modelId?: string }>((resolve) => {
    const ofThis =
      <Event extends { modelId: string }>(listener: (event: Event) => void) =>
      (event: Event) => {
        if (event.modelId === id) listener(event)
      }
    const cancel = () => {
      if (isOurs && !models.cancel(id)) models.removeFromQueue(id)
      resolve(CANCELLED)
    }
    signal.addEventListener('abort', cancel)
    stops.push(
      () => signal.removeEventListener('abort', cancel),
      models.on(
        'progress',
        ofThis(({ downloadedBytes: receivedBytes, totalBytes, percent }) =>
          report({ phase: 'downloading', step: 'model', receivedBytes, totalBytes, percent: Math.round(percent) }),
        ),
      ),
      models.on(
        'complete',
        ofThis(() => resolve(done('downloaded', 'The language model is on this computer.'))),
      ),
      models.on(
        'error',
        ofThis(({ error, code }) => resolve({ ok: false, code, message: error, detail })),
      ),
      models.on(
        'cancelled',
        ofThis(() => resolve(CANCELLED)),
      ),
      // Taken off the queue, a download sends no event of its own.
      models.on('queue-updated', () => {
        if (!models.isInProgress(id)) resolve(CANCELLED)
      }),
    )
    models.startDownload(id).catch((error: unknown) => {
      resolve({ ok: false, code: errorCode(error) ?? 'unknown', message: errorMessage(error), detail })
    })
  }).finally(() => {
    for (const stop of stops) stop()
  })
}

/** Null when the card is free for a test. */
export function onDeviceWorkBusy({
  activity,
  slot,
}: Pick<GpuSetupNeeds, 'activity' | 'slot'>): { reason: 'gpu_busy' | 'activity_check_failed'; message: string } | null {
  try {
    if (activity.isLocalTranscriptionActive()) {
      return { reason: 'gpu_busy', message: 'on-device transcription is running' }
    }
    const isGenerating = slot.peekGlobalOfflineLLMService()?.isActive()
    return isGenerating ? { reason: 'gpu_busy', message: 'the local AI is generating' } : null
  } catch (error) {
    const message = `could not confirm the graphics card is idle: ${errorMessage(error)}`
    return { reason: 'activity_check_failed', message }
  }
}

/** Selects nothing, and so ranks nothing. */
async function measureBackends(needs: GpuSetupNeeds, { signal, report }: ActionRun): Promise<SetupResult> {
  const { activity, slot, cuda, models, probeBackends = runBackendCapabilityProbe } = needs
  const busy = onDeviceWorkBusy(needs)
  if (busy) {
    const code = activity.isLocalTranscriptionActive() ? 'busy_local_transcription' : busy.reason
    return { ok: false, code, message: `This has to wait: ${busy.message}. Nothing was changed.` }
  }
  const languageModels = models.getCachedManifest()?.models.filter(({ kind }) => kind === 'llm') ?? []
  const model = listReadyModels(getDatabase()).find(({ model_id }) => languageModels.some(({ id }) => id === model_id))
  if (!model) {
    return {
      ok: false,
      code: 'no_model',
      message: 'Download a language model first. Without one there is nothing to measure.',
    }
  }

  // It would take the memory that the measured one needs.
  await slot.disposeGlobalOfflineLLMService()
  const outcomes = await probeBackends({
    candidates: resolveProbeCandidates(cuda),
    modelPath: model.file_path,
    cudaBundle: cuda.getInstalledBundle() ?? undefined,
    signal,
    onCandidate(event) {
      const label = BACKEND_LABELS[event.backend]
      const message =
        event.phase === 'started'
          ? `Testing ${label}... (the first run can take a minute while the GPU compiles kernels)`
          : `${label}: ${describeOutcome(event.outcome)}`
      report({ phase: 'verifying', step: 'measure', message })
    },
  })
  if (signal.aborted) return CANCELLED
  const lines = outcomes.map(
    (outcome) => `${BACKEND_LABELS[outcome.backend]}: ${outcome.ok ? 'works, ' : ''}${describeOutcome(outcome)}`,
  )
  return {
    ok: true,
    code: 'probe_complete',
    message: `${lines.join('. ')}. Nothing was changed.`,
    detail: { outcomes },
  }
}

function resolveProbeCandidates(cuda: CudaRuntime): LlmBackend[] {
  if (cuda.system.platform === 'darwin') return ['metal']
  const hasCuda = cuda.getInstalledBundle() !== null || probeCudaBundlePresence(cuda.system).bundlePresent
  return hasCuda ? ['cuda', 'vulkan'] : ['vulkan']
}

function describeOutcome({ ok, warmPrefillTokensPerSec, error, code }: BackendProbeOutcome): string {
  if (!ok) return error || code || 'failed'
  return `${warmPrefillTokensPerSec === undefined ? '?' : Math.round(warmPrefillTokensPerSec)} tokens/s`
}

async function ensureCublasAvailable(cuda: CudaRuntime): Promise<SetupResult> {
  const driverVersion = await cuda.getDriverVersion()
  const bundle = cuda.getInstalledBundle()
  const { bundlePath: shippedPath, platformSupported } = probeCudaBundlePresence(cuda.system)
  const detail = { driverVersion, bundlePath: bundle ? `${bundle.binsDir}/ggml-cuda.dll` : shippedPath }
  const fail = (code: string, message: string) => ({ ok: false, code, message, detail })
  if (!platformSupported) return fail('platform', 'CUDA runs on Windows and Linux only.')
  if (!driverVersion) return fail('no_driver', 'No NVIDIA driver answered. Install the newest one for your card.')
  if (!detail.bundlePath) return fail('not_installed', 'NVIDIA acceleration is not installed on this computer.')
  if (bundle && compareDottedVersions(driverVersion, MIN_CUDA_BUNDLE_DRIVER) < 0) {
    const message = `The NVIDIA driver ${driverVersion} is too old. Install ${MIN_CUDA_BUNDLE_DRIVER} or newer.`
    return fail('driver_too_old', message)
  }
  return { ok: true, code: 'ready', message: 'The CUDA libraries are in place.', detail }
}

async function openDriverPage(vendor: DriverVendor): Promise<SetupResult> {
  const { url, label, helperTool } = DRIVER_PAGES[vendor]
  const outcome = await openExternalSafely(url)
  if (outcome === 'opened') {
    return { ok: true, code: 'opened', message: `Opened ${label}: ${url}`, detail: { vendor, url, helperTool } }
  }
  const message = `Failed to open driver URL: ${outcome}. Copy this link manually: ${url}`
  return { ok: false, code: 'open_failed', message, detail: { vendor, url } }
}

export function percentOf({ receivedBytes, totalBytes }: { receivedBytes: number; totalBytes: number }) {
  return { percent: totalBytes > 0 ? Math.round((100 * receivedBytes) / totalBytes) : 0 }
}

function stateOf(modelId: string) {
  return getModelState(getDatabase(), modelId)?.state
}

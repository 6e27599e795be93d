/** What the graphics card of this computer can do for the language model, as pages see it. */
import type { GpuVendor } from './hardware'
import type { LlmBackend, LlmBackendChoice } from './language-model'

export interface GpuAdapter {
  vendor: GpuVendor
  name: string
  /** Absent when no reliable source gave it. */
  vramMb?: number
  driverVersion?: string
}

export interface BackendCapability {
  available: boolean
  reason: string
  /** Something can be installed to make it available. */
  installable: boolean
  downloadUrl?: string
  estimatedDownloadMb?: number
}

export type GpuRecommendationId =
  | 'cuda-active'
  | 'metal-active'
  | 'vulkan-active'
  | 'nvidia-unusable'
  | 'amd-no-devices'
  | 'intel-no-devices'
  | 'cpu-only'

export interface GpuActionItem {
  action: 'install-runtime' | 'update-driver' | 'use-cloud' | 'use-smaller-model'
  label: string
  /** How many times faster the model is expected to run afterwards. */
  estimatedWinFactor: number
  link?: string
  /** What its button does, where that is no link. */
  run?: GpuSetupAction
}

export interface GpuCapabilityReport {
  platform: string
  gpus: GpuAdapter[]
  backends: Record<LlmBackend, BackendCapability>
  recommendedBackend: LlmBackend
  recommendation: string
  recommendationId: GpuRecommendationId
  /** Most helpful first. */
  actionItems: GpuActionItem[]
}

export interface CudaBundlePresence {
  bundlePresent: boolean
  bundlePath: string | null
  platformSupported: boolean
}

/** Whether CUDA can be chosen. `unknown`: a probe could not answer, so the choice stays open. */
export interface CudaVerdict {
  verdict: 'available' | 'unavailable' | 'unknown'
  /** Pages translate by it. */
  code: string
  short: string
  reason: string
}

export interface CudaSelectability {
  llm: CudaVerdict
  whisper: CudaVerdict
}

export type RuntimeState = 'installed' | 'missing' | 'unknown'
export type NvidiaDetection = 'detected' | 'none' | 'undetermined'

/** A quick diagnosis of the back end that the language model last used. */
export interface GpuProbeResult {
  backend: string
  deviceCount: number
  /** The first 16. */
  deviceNames: string[]
  vulkanRuntime: RuntimeState
  cudaRuntime: RuntimeState
  nvidiaPresent: boolean
  nvidiaDetection: NvidiaDetection
  /** One line of advice, empty when there is none. */
  vendorHint: string
}

export type DriverVendor = 'nvidia' | 'amd' | 'intel'

export type GpuSetupAction =
  | { kind: 'auto-setup' }
  | { kind: 'install-vulkan-runtime' | 'verify-cublas' | 'install-recommended-model' | 'probe-backends' }
  | { kind: 'install-backend'; backend: LlmBackendChoice }
  | { kind: 'open-driver-url'; vendor: DriverVendor }

export interface SetupResult {
  ok: boolean
  code: string
  message: string
  detail?: Record<string, unknown>
}

export interface GpuSetupProgress {
  actionKind: GpuSetupAction['kind']
  phase: 'started' | 'checking' | 'downloading' | 'verifying' | 'persisting' | 'completed' | 'failed'
  message?: string
  receivedBytes?: number
  totalBytes?: number
  percent?: number
  code?: string
  /** What is being done, for a page to say in the person's language. */
  step?: 'runtime' | 'backend' | 'engine' | 'model' | 'measure' | 'nvidia-download' | 'nvidia-test'
}

export type NvidiaOfferRefusal =
  | 'platform'
  | 'version_unknown'
  | 'no_nvidia'
  | 'driver_unknown'
  | 'driver_too_old'
  | 'manifest_unreachable'
  | 'not_published'

export type NvidiaOffer =
  | { kind: 'installed' }
  | { kind: 'available'; downloadBytes: number; extractedBytes: number; driverVersion: string }
  | { kind: 'unavailable'; reason: NvidiaOfferRefusal; driverVersion: string | null; minDriverVersion: string }

export interface NvidiaInstallProgress {
  phase:
    | 'idle'
    | 'checking'
    | 'downloading'
    | 'verifying'
    | 'extracting'
    | 'testing'
    | 'installed'
    | 'failed'
    | 'cancelled'
  doneBytes: number
  totalBytes: number
  /** Of a failed install: a sentence to show. */
  error?: string
}

/** The optional download with which the language model uses CUDA on Windows. */
export interface NvidiaAccelerationStatus {
  /** False hides the card. */
  platformSupported: boolean
  offer: NvidiaOffer
  install: NvidiaInstallProgress
  installed: {
    sizeBytes: number
    installedAt: string
    /** `pending`: waits for the next load. `choice`: another back end was chosen. `failed`: CUDA did not start. */
    usage: 'in_use' | 'pending' | 'choice' | 'failed'
    choice: 'auto' | 'vulkan' | 'cpu'
    failure: { stage: string; message: string; at: string } | null
  } | null
}

/** The messages between the main process and the worker in which the language model runs. */
import type {
  EffectiveBackend,
  LlmBackend,
  LlmBackendChoice,
  LlmContextTruncationWarning,
} from '@shared/models/language-model'
import type { PromptContextUsage } from './context-usage'

export type LlmWorkerInbound =
  | { type: 'load'; payload: LlmLoadInput }
  | { type: 'prompt'; payload: LlmPromptInput }
  | { type: 'cancel'; jobId: string }
  | { type: 'gpuYield'; yieldUntilMs: number }
  | { type: 'measure'; requestId: string; texts: string[] }
  | { type: 'getGpuDeviceNames' }
  | { type: 'dispose' }
  | { type: 'probeBinding'; payload: LlmBindingProbeInput }
  | { type: 'probeBackend'; payload: LlmBackendProbeInput }

/** A prompt gets `contextUsage` first and ends with one `done` or `error`. An `error` without a job is a failed load. */
export type LlmWorkerOutbound =
  | { type: 'loaded'; payload: LlmLoadedOutput }
  | { type: 'contextUsage'; payload: LlmContextFigures }
  | { type: 'contextTruncation'; payload: LlmContextTruncationWarning }
  | { type: 'chunk'; jobId: string; text: string }
  | { type: 'genProgress'; payload: LlmGenerationProgressPayload }
  | { type: 'done'; jobId: string; text: string; loopStopped?: { periodLines: number; repeats: number } }
  | { type: 'measured'; requestId: string; contextTokens: number; counts: number[]; error?: string }
  | { type: 'gpuDeviceNames'; names: string[] }
  | { type: 'disposed' }
  | { type: 'bindingProbeResult'; payload: LlmBindingProbeResult }
  | { type: 'backendProbeResult'; payload: LlmBackendProbeResult }
  | { type: 'error'; message: string; jobId?: string; stage?: LlmCudaFailureStage }

/** A number of layers that we worked out is an upper limit; one that the person set is exact. */
export type LlmGpuLayers = { kind: 'fit' } | { kind: 'partial'; layers: number; isLimit?: boolean } | { kind: 'cpu' }

export type LlmContextBudget = { kind: 'fixed'; size: number } | { kind: 'auto'; max?: number }

export type LlmMmapChoice = 'auto' | 'manual'

export interface LlmLoadInput {
  modelPath: string
  backend: LlmBackendChoice
  cudaBundle?: LlmCudaBundleSpec
  gpuLayers: LlmGpuLayers
  threadCount: number
  useMmap: boolean
  /** Absent means manual. */
  mmapChoice?: LlmMmapChoice
  contextBudget: LlmContextBudget
  /** The context, in tokens, that the VRAM plan aims for. */
  fitContextSize: number
  /** Absent means on. */
  warmupEnabled?: boolean
  /** VRAM to leave unspent. Only the worker knows whether its back end's free figure counts other programs. */
  vramFit?: { reserveMb: number; systemWideReserveMb: number }
}

export interface LlmLoadedOutput {
  /** `cached` in the reply to a repeated load. */
  backend: LlmBackendChoice | 'cached'
  effectiveBackend: EffectiveBackend | 'cached'
  deviceNames: string[]
  gpuLayers: number
  vramMb?: number
  vramSource: string
  mismatchReason?: string
  elapsedMs: number
}

/** An absent value is left to the binding's default. */
export interface LlmSampling {
  /** Thought tokens count towards it. */
  maxTokens?: number
  temperature?: number
  topK?: number
  thoughtTokens?: number
}

export interface TextRange {
  start: number
  end: number
}

export interface LlmPromptInput extends LlmSampling {
  jobId: string
  prompt: string
  system?: string
  /** The only part of `prompt` that may be shortened to fit the context. */
  transcriptRange?: TextRange
}

export interface LlmContextFigures extends PromptContextUsage {
  jobId: string
  backend: EffectiveBackend
  gpuLayers: number
  totalLayers: number
}

export interface LlmGenerationProgressPayload {
  jobId: string
  thoughtTokens: number
  responseTokens: number
}

export interface LlmCudaBundleSpec {
  packageEntry: string
  binsDir: string
}

export type LlmCudaFailureStage = 'activate' | 'binding' | 'wrong_backend' | 'no_devices' | 'model_load' | 'crash'

export interface LlmBindingProbeInput {
  backend: LlmBackend
  cudaBundle?: LlmCudaBundleSpec
}

export interface LlmBindingProbeResult {
  ok: boolean
  backend: LlmBackend
  /** What was loaded: false for the processor, null when loading threw. */
  gpu: Exclude<LlmBackend, 'cpu'> | false | null
  deviceNames: string[]
  stage?: LlmCudaFailureStage
  error?: string
  elapsedMs: number
}

export interface LlmBackendProbeInput extends LlmBindingProbeInput {
  modelPath: string
  promptTokens?: number
  contextSize?: number
}

export interface LlmBackendProbeResult {
  ok: boolean
  backend: LlmBackend
  code?: 'no_devices' | 'load_failed' | 'prefill_failed' | 'generation_failed'
  error?: string
  deviceNames: string[]
  loadMs?: number
  warmPrefillTokensPerSec?: number
}

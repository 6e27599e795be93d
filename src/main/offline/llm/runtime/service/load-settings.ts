/** Makes the worker's load request from the settings and the state of this computer. */
import { basename } from 'node:path'
import type { CudaRuntime } from '@main/offline/llm/gpu/cuda-runtime'
import type { LlmLoadInput } from '@node/llm/protocol'
import type { LlmBackendChoice } from '@shared/models/language-model'
import { resolveCpuRouteThreadCap } from '../sharing/live-recording-route'
import { resolveLiveRecordingLlmRouteNow } from '../sharing/queue-gate'
import { isGpuOffloadEnabled, type PlacementReaders } from '../sharing/readers'
import { resolveFitReserveMbNow, resolveLlmWeightsMb } from '../sharing/vram-budget'

export const MIN_QWEN3_CONTEXT_SIZE = 512
const LOAD_WARMUP_SETTING_KEY = 'qwen3_load_warmup'

const DEFAULT_FIT_CONTEXT_SIZE = 32_768
const NAMED_BACKENDS = ['cuda', 'vulkan', 'metal', 'cpu'] as const
const TUNING = [
  'cpu_threads_auto',
  'cpu_threads_manual',
  'qwen3_gpu_layers_auto',
  'qwen3_gpu_layers_manual',
  'qwen3_use_mmap_auto',
  'qwen3_use_mmap_manual',
] as const
/** By the size in the file name; the first match counts. */
const APPROX_LAYER_COUNTS = Object.entries({ '35b': 64, '27b': 64, '9b': 48, '0.6b': 28, '2b': 28, '4b': 36, '8b': 36 })

export interface ModelSize {
  modelSizeMb?: number
  approxLayerCount?: number
}

export interface LoadTuning
  extends Pick<LlmLoadInput, 'gpuLayers' | 'threadCount' | 'isThreadCountFixed' | 'useMmap' | 'mmapChoice'> {
  physicalCores?: number
}

export interface LoadEnvironment {
  readers: PlacementReaders
  /** Loads go to the NVIDIA bundle where one is installed. */
  cuda?: Pick<CudaRuntime, 'planLoad' | 'recordFailedLoad'>
  resolveTuning(model: ModelSize): Promise<LoadTuning>
  /** A driver crashed during a load. Until the next start of Quorvel, the automatic choice is the processor. */
  avoidsGraphics?: boolean
}

export interface LoadPlan {
  input: LlmLoadInput
  settingBackend: LlmBackendChoice
  /** The model goes to the processor only because a transcription has the graphics card. */
  isRoutedToCpu: boolean
}

export async function planLoad(
  modelPath: string,
  { readers, resolveTuning, cuda, avoidsGraphics }: LoadEnvironment,
): Promise<LoadPlan> {
  const { physicalCores, ...tuning } = await resolveTuning({
    modelSizeMb: resolveLlmWeightsMb(readers, null, modelPath).weightsMb,
    approxLayerCount: APPROX_LAYER_COUNTS.find(([size]) => basename(modelPath).toLowerCase().includes(size))?.[1],
  })
  const { forceCpu } = await resolveLiveRecordingLlmRouteNow(readers, null, modelPath)
  const threadCap = forceCpu ? resolveCpuRouteThreadCap(physicalCores) : undefined
  const settingBackend = readBackendChoice(readers)
  const hasNoLayers = tuning.gpuLayers.kind === 'cpu' || !isGpuOffloadEnabled(readers)
  // Graphics that get no layers, as those without memory of their own, are not named to the engine: it could only crash.
  const backend = settingBackend === 'auto' && (hasNoLayers || avoidsGraphics) ? 'cpu' : settingBackend
  const staysOnCpu = forceCpu || backend === 'cpu' || hasNoLayers
  const cudaPlan = staysOnCpu ? undefined : await cuda?.planLoad(backend)
  const size = resolveContextSizeOverride(readers.getSetting('qwen3_context_size'))

  const input: LlmLoadInput = {
    ...tuning,
    modelPath,
    backend: backend === 'cpu' ? processorBackend() : (cudaPlan?.workerBackend ?? backend),
    cudaBundle: cudaPlan?.useBundle ? cudaPlan.bundle : undefined,
    gpuLayers: staysOnCpu ? { kind: 'cpu' } : tuning.gpuLayers,
    threadCount: Math.min(tuning.threadCount, threadCap ?? tuning.threadCount),
    contextBudget: size ? { kind: 'fixed', size } : { kind: 'auto' },
    fitContextSize: size ?? DEFAULT_FIT_CONTEXT_SIZE,
    warmupEnabled: resolveWarmupEnabled(readers),
    vramFit: {
      reserveMb: resolveFitReserveMbNow(readers, false),
      systemWideReserveMb: resolveFitReserveMbNow(readers, true),
    },
  }
  return { input, settingBackend, isRoutedToCpu: forceCpu }
}

/** Changes whenever the model, the context size, the chosen back end or the tuning does. */
export function loadSignature(modelPath: string, readers: PlacementReaders): string {
  const contextSize = resolveContextSizeOverride(readers.getSetting('qwen3_context_size')) ?? 'auto'
  const tuning = TUNING.map((key) => readers.getSetting(key) ?? '')
  return [modelPath, contextSize, readBackendChoice(readers), ...tuning].join('|')
}

function resolveContextSizeOverride(setting: string | null): number | null {
  const size = Number.parseInt(setting ?? '', 10)
  return size >= MIN_QWEN3_CONTEXT_SIZE ? size : null
}

/** The back end for running on the processor. The only build for Apple Silicon is the Metal one. */
export function processorBackend(): 'metal' | 'cpu' {
  return process.platform === 'darwin' && process.arch === 'arm64' ? 'metal' : 'cpu'
}

function resolveWarmupEnabled(readers: PlacementReaders): boolean {
  return readers.getSetting(LOAD_WARMUP_SETTING_KEY) !== 'false'
}

function readBackendChoice(readers: PlacementReaders): LlmBackendChoice {
  const setting = readers.getSetting('qwen3_gpu_backend')
  return NAMED_BACKENDS.find((backend) => backend === setting) ?? 'auto'
}

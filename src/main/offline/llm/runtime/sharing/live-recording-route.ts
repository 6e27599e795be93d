/** Whether a language model that loads during a transcription goes to the processor instead of the graphics card. */
import type { EngineBackendKind } from '@shared/models/engine'

const CPU_ROUTE_MAX_RAM_FRACTION = 0.6
/**
 * Kept free on top of the model's weights, in the same unit as they are.
 */
const CPU_ROUTE_RAM_HEADROOM_MB = 3072
/** For the speech server, and for the main process that feeds it. */
const LIVE_TRANSCRIPTION_CORE_RESERVE = 2
const MIN_CPU_ROUTE_THREADS = 2

export interface LiveRecordingLlmRoute {
  forceCpu: boolean
  reason:
    | 'no-local-transcription'
    | 'gpu-offload-disabled'
    | 'whisper-not-provably-on-gpu'
    | 'model-size-unknown'
    | 'insufficient-host-ram'
    | 'live-transcription-owns-the-gpu'
    | 'route-evaluation-failed'
  detail: string
}

export interface RouteInputs {
  localTranscriptionActive: boolean
  /** The back end that the latest speech decode reported. */
  whisperBackendActive: string
  installedEngineBackendKind: EngineBackendKind
  gpuOffloadEnabled: boolean
  ramTotalGB: number
  llmWeightsMb?: number
}

/**
 * The first check that fails decides the reason, so the order matters when several apply: with
 * offload off and whisper on the CPU, the answer is 'gpu-offload-disabled'. The CPU is forced only
 * after every check has passed.
 */
export function resolveLiveRecordingLlmRoute(inputs: RouteInputs): LiveRecordingLlmRoute {
  const { whisperBackendActive, installedEngineBackendKind, llmWeightsMb } = inputs
  if (!inputs.localTranscriptionActive) return keepRoute('no-local-transcription', 'no local transcription is running')
  if (!inputs.gpuOffloadEnabled) return keepRoute('gpu-offload-disabled', 'the model already runs on the CPU')
  if (!isWhisperProvablyOnGpu(whisperBackendActive, installedEngineBackendKind)) {
    const detail = `whisper may be on the CPU (last decode: ${whisperBackendActive}, build: ${installedEngineBackendKind})`
    return keepRoute('whisper-not-provably-on-gpu', detail)
  }
  // Without this check the sum below would be NaN, the comparison with the budget would be false,
  // and a model of unknown size would be sent to the CPU.
  if (llmWeightsMb === undefined) return keepRoute('model-size-unknown', 'the size of the model is unknown')

  // With 8 GB the budget is floor(4915.2) = 4915 MB. Weights of 1843 MB need exactly 4915 and
  // pass; 1844 MB need 4916 and do not.
  const budgetMb = Math.floor(inputs.ramTotalGB * CPU_ROUTE_MAX_RAM_FRACTION * 1024)
  const requiredMb = Math.ceil(llmWeightsMb + CPU_ROUTE_RAM_HEADROOM_MB)
  const detail = `on the CPU the model needs ${requiredMb} MB of a budget of ${budgetMb} MB of RAM`
  if (requiredMb > budgetMb) return keepRoute('insufficient-host-ram', detail)
  return { forceCpu: true, reason: 'live-transcription-owns-the-gpu', detail }
}

function isWhisperProvablyOnGpu(whisperBackendActive: string, installedKind: EngineBackendKind): boolean {
  // A reported GPU back end outweighs the installed build, and a reported 'cpu' rules the GPU out.
  // Any other value, such as 'unknown', leaves the decision to the build.
  if (['cuda', 'vulkan', 'metal'].includes(whisperBackendActive)) return true
  return whisperBackendActive !== 'cpu' && installedKind === 'gpu'
}

/** Returns undefined when the number of cores is unknown. */
export function resolveCpuRouteThreadCap(physicalCores: number | null | undefined): number | undefined {
  // Zero and NaN are caught by the first test, infinity by the second.
  if (!physicalCores || !Number.isFinite(physicalCores) || physicalCores < 0) return undefined
  // 16 cores give 14 threads. The minimum wins on small machines: one core would give -1, and gets
  // 2.
  return Math.max(MIN_CPU_ROUTE_THREADS, Math.floor(physicalCores) - LIVE_TRANSCRIPTION_CORE_RESERVE)
}

function keepRoute(reason: LiveRecordingLlmRoute['reason'], detail: string): LiveRecordingLlmRoute {
  return { forceCpu: false, reason, detail }
}

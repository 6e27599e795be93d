/** Whether the language model may start a job while this computer transcribes. Nothing here throws. */
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { QueuePausedAnswer } from '@shared/models/language-model'
import { type LiveRecordingLlmRoute, resolveLiveRecordingLlmRoute } from './live-recording-route'
import { isGpuOffloadEnabled, type PlacementReaders } from './readers'
import { resolveLiveSttVramMb, resolveLlmCoResidency, resolveLlmWeightsMb } from './vram-budget'

const log = createLogger('llm-queue-gate')

interface QueueClaimGate {
  allowed: boolean
  reason: 'local-transcription-active' | null
  detail: string
  /** The job stays pending until the transcription ends, and no deadline fails it. */
  deferred?: true
}

export async function resolveQueueClaimGate(
  readers: PlacementReaders,
  llmModelId?: string | null,
): Promise<QueueClaimGate> {
  try {
    if (!readers.isLocalTranscriptionActive()) return allow('no local transcription is running')

    // Before any VRAM reading, which starts a program.
    const route = await resolveLiveRecordingLlmRouteNow(readers, llmModelId)
    if (route.forceCpu) return { ...block('a transcription has the GPU; the job waits until it ends'), deferred: true }
    if (!isGpuOffloadEnabled(readers)) return block('GPU offload is off, and the transcription needs the CPU')

    const { weightsMb, modelPath } = resolveLlmWeightsMb(readers, llmModelId)
    if (modelPath && modelPath === readers.getLoadedModelPath()) return allow('the model is already resident')
    const totalVramMb = await readers.getTotalVramMb()
    const { fits, detail } = resolveLlmCoResidency(totalVramMb, weightsMb, resolveLiveSttVramMb(readers))
    return fits ? allow(detail) : block(detail)
  } catch (error) {
    return allow(`the gate failed (${errorMessage(error)}); defaulting to allowed`)
  }
}

/** The route of a load that started now: for `modelPath`, else for the named model, else for the loaded one. */
export async function resolveLiveRecordingLlmRouteNow(
  readers: PlacementReaders,
  llmModelId?: string | null,
  modelPath?: string,
): Promise<LiveRecordingLlmRoute> {
  try {
    return resolveLiveRecordingLlmRoute({
      localTranscriptionActive: readers.isLocalTranscriptionActive(),
      whisperBackendActive: readers.getSetting('whisper_backend_active') || 'unknown',
      installedEngineBackendKind: readers.getInstalledEngineBackendKind(),
      gpuOffloadEnabled: isGpuOffloadEnabled(readers),
      ramTotalGB: readers.getRamTotalGB(),
      llmWeightsMb: resolveLlmWeightsMb(readers, llmModelId, modelPath).weightsMb,
    })
  } catch (error) {
    log.warn('live-recording route resolve failed; keeping the GPU route:', error)
    const detail = 'route evaluation failed; leaving the GPU route unchanged'
    return { forceCpu: false, reason: 'route-evaluation-failed', detail }
  }
}

/** A deferred job is not paused: its answer comes after the transcription. */
export function queuePausedProbeAnswer(gate: QueueClaimGate, route: LiveRecordingLlmRoute): QueuePausedAnswer {
  const paused = !gate.allowed && !gate.deferred
  return {
    paused,
    reason: paused ? gate.reason : null,
    detail: gate.detail,
    cpuRouted: route.forceCpu && gate.allowed,
    ...(gate.deferred && { deferred: true }),
  }
}

function allow(detail: string): QueueClaimGate {
  return { allowed: true, reason: null, detail }
}

function block(detail: string): QueueClaimGate {
  return { allowed: false, reason: 'local-transcription-active', detail }
}

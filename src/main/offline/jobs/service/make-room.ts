import { createLogger } from '@main/log'
import type { Hardware } from '@main/offline/hardware/hardware'
import type { GpuHandover } from '@main/offline/llm/queue/gpu-handover'
import type { LlmRuntime } from '@main/offline/llm/runtime/runtime'
import {
  estimateWhisperVramMb,
  resolveKeepLoadedLlmForFileTranscription,
} from '@main/offline/llm/runtime/sharing/vram-budget'

const log = createLogger('hub-transcribe')

/** Unloads the language model unless the speech model is known to fit beside it on the graphics card. */
export async function makeRoomForSpeechModel(
  { readers }: Pick<LlmRuntime, 'readers'>,
  handover: GpuHandover,
  hardware: Hardware,
  sttModelId: string,
): Promise<void> {
  if (!readers.getLoadedModelPath() || readers.getInstalledEngineBackendKind() !== 'gpu') return
  const path = readers.getModelPath(sttModelId)
  const whisperVramMb = estimateWhisperVramMb(sttModelId, path ? readers.getFileBytes(path) : undefined)
  const { keep, detail } = resolveKeepLoadedLlmForFileTranscription(await hardware.getFreeVramMbNow(), whisperVramMb)
  log.info(`the language model ${keep ? 'stays loaded' : 'is unloaded'}: ${detail}`)
  if (!keep) await handover.handOffLocalAiForFileTranscription()
}

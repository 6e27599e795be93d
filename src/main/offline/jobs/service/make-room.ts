import type { Hardware } from '@main/offline/hardware/hardware'
import type { GpuHandover } from '@main/offline/llm/queue/gpu-handover'
import type { JobPatience } from '@main/offline/llm/queue/job'
import type { LlmRuntime } from '@main/offline/llm/runtime/runtime'
import {
  estimateWhisperVramMb,
  resolveKeepLoadedLlmForFileTranscription,
} from '@main/offline/llm/runtime/sharing/vram-budget'
import { createLogger } from '@node/log'

const log = createLogger('hub-transcribe')

interface Options {
  /** Of the automatic engine, which may get the file first. The two are never loaded together. */
  autoEngineVramMb?: number
  patience?: JobPatience
}

/**
 * Unloads the language model unless the speech model is known to fit beside it on the graphics card. Without a card it
 * always goes: a loaded model would be given jobs, and both engines would fight over the same cores. With `patience`, what
 * the model is writing may be finished first.
 */
export async function makeRoomForSpeechModel(
  { slot, readers }: Pick<LlmRuntime, 'slot' | 'readers'>,
  handover: GpuHandover,
  hardware: Pick<Hardware, 'getFreeVramMbNow'>,
  sttModelId: string,
  { autoEngineVramMb = 0, patience }: Options = {},
): Promise<void> {
  // What a model that is still loading will leave free can't be read yet.
  if (slot.peekGlobalOfflineLLMService()?.isLoadInFlight()) return handover.handOffLocalAiForFileTranscription(patience)
  if (!readers.getLoadedModelPath()) return
  const path = readers.getModelPath(sttModelId)
  const whisperVramMb = estimateWhisperVramMb(sttModelId, path ? readers.getFileBytes(path) : undefined)
  const neededMb = Math.max(whisperVramMb, autoEngineVramMb)
  const { keep, detail } = resolveKeepLoadedLlmForFileTranscription(await hardware.getFreeVramMbNow(), neededMb)
  log.info(`the language model ${keep ? 'stays loaded' : 'is unloaded'}: ${detail}`)
  if (!keep) await handover.handOffLocalAiForFileTranscription(patience)
}

import { largestReadyLlm } from '@main/offline/enrich/model-choice'
import { type EnrichedRecording, readRecording } from '@main/offline/enrich/recording'
import { applyQwen3TogglesMulti } from '@main/offline/text/toggles/apply'
import { createLogger } from '@node/log'
import { qwen3LabelToBcp47Code } from '@shared/translation/language-codes'
import type { WorkerNeeds } from './needs'

const log = createLogger('hub-transcribe')

/** Translates with the largest language model, if there is one. The original lines stay as they are. */
export async function translateRecording(
  { db, llmQueue: queue }: WorkerNeeds,
  recording: EnrichedRecording,
  target: string,
  signal: AbortSignal,
): Promise<void> {
  const { userId, clientStagingId } = recording
  const llmModelId = largestReadyLlm(db)
  const targetLanguage = qwen3LabelToBcp47Code(target)
  const { language } = await readRecording(recording)
  if (!llmModelId || !targetLanguage || targetLanguage === language) return

  const request = { transcriptId: clientStagingId, toggles: ['translation' as const], options: { targetLanguage } }
  const result = await applyQwen3TogglesMulti({ db, queue, userId, llmModelId, signal }, request)
  if (!result.ok) log.warn(`translation of ${clientStagingId}: ${result.error}`)
}

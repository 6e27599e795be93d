import { upsertLocalTranslation } from '@main/database/local/translations'
import { setTranslatedTo } from '@main/database/sync/pending-sync'
import { largestReadyLlm } from '@main/offline/enrich/model-choice'
import { type EnrichedRecording, readRecording, storeIfUnchanged } from '@main/offline/enrich/recording'
import { createQwen3TranslateRunner } from '@main/offline/text/translation/queue-runner'
import { translateSegmentsWithQwen3 } from '@main/offline/text/translation/translate-segments'
import { createLogger } from '@node/log'
import { qwen3LabelToBcp47Code } from '@shared/translation/language-codes'
import type { WorkerNeeds } from './needs'

const log = createLogger('hub-transcribe')

/** Translates with the largest language model, if there is one. The original lines stay as they are. */
export async function translateRecording(
  { db, llmQueue }: WorkerNeeds,
  recording: EnrichedRecording,
  target: string,
  signal: AbortSignal,
): Promise<void> {
  const { userId, clientStagingId } = recording
  const llmModelId = largestReadyLlm(db)
  const language = qwen3LabelToBcp47Code(target)
  const file = await readRecording(recording)
  if (!llmModelId || !language || language === file.language) return

  const { translatedSegments, translationStatus, error } = await translateSegmentsWithQwen3({
    segments: file.segments,
    sourceLanguage: file.language,
    translateTo: language,
    runBatch: createQwen3TranslateRunner(llmQueue, { userId, clientStagingId, llmModelId }),
    signal,
  })
  if (error) log.warn(`translation of ${clientStagingId}: ${error}`)
  if (translationStatus === 'failed' || translationStatus === 'cancelled') return

  const translation = { translatedSegments, translatedText: translatedSegments.map(({ text }) => text).join('\n') }
  await storeIfUnchanged(recording, file, () => {
    upsertLocalTranslation(db, userId, { ...translation, recordingId: clientStagingId, language, model: llmModelId })
    setTranslatedTo(db, userId, clientStagingId, language)
    return { ...translation, translatedTo: language }
  })
}

import type { Db } from '@main/database/statements'
import { getReadyModelPath } from '@main/offline/models/ready-models'
import { languageWhisperModelId } from '@shared/models/speech-models'

/** The whisper model that was trained for this language, when there is one and it can be loaded now. */
export function resolveLanguageModel(
  db: Db | null,
  language: string | null | undefined,
): { modelId: string; modelPath: string } | null {
  const modelId = languageWhisperModelId(language)
  const modelPath = db && modelId && getReadyModelPath(db, modelId)
  return modelId && modelPath ? { modelId, modelPath } : null
}

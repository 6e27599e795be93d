/** Which of the speaker models on this computer are used. */
import { getModelState } from '@main/database/models/model-states'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { getReadyModelPath, isUsable, type ReadyModel } from '@main/offline/models/ready-models'
import {
  SPEAKER_EMBEDDING_SETTING_KEY,
  SPEAKER_SEGMENTATION_MODEL_ID,
  speakerEmbeddingPreference,
} from '@shared/speakers/speaker-models'

/** The chosen model once it is ready, until then the next ready one. An id we don't know comes last. */
export function speakerEmbeddingRow(db: Db, requestedId?: string | null): ReadyModel | null {
  const setting = readSetting(db, SPEAKER_EMBEDDING_SETTING_KEY)
  const ids = [...speakerEmbeddingPreference(setting, requestedId), ...(requestedId ? [requestedId] : [])]
  return ids.map((id) => getModelState(db, id)).find(isUsable) ?? null
}

/** The JSON text that a diarizer's `load` takes, or null unless both models are ready. */
export function resolveDiarizationModelPaths(db: Db): string | null {
  const segmentation = getReadyModelPath(db, SPEAKER_SEGMENTATION_MODEL_ID)
  const embedding = speakerEmbeddingRow(db)?.file_path
  return segmentation && embedding ? JSON.stringify({ segmentation, embedding }) : null
}

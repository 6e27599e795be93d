/** From the model ids of a request to their files. */
import type { Db } from '@main/database/statements'
import { getReadyModelPath } from '@main/offline/models/ready-models'
import { speakerEmbeddingRow } from '@main/offline/speakers/model-paths'
import { AppError } from '@shared/errors'

export interface ModelChoice {
  sttModelId: string
  diarizationModelId?: string
  embeddingModelId?: string
}

export function requireSpeechModelPath(db: Db, modelId: string): string {
  const path = getReadyModelPath(db, modelId)
  if (path) return path
  throw new AppError('NO_MODEL', 'The speech model is not on this computer. Download it in Settings, under Local Mode.')
}

/** The JSON text that the diarizer takes, or null unless both models were asked for and are ready. */
export function resolveHubDiarizationModelPath(db: Db, { diarizationModelId, embeddingModelId }: ModelChoice) {
  if (!diarizationModelId || !embeddingModelId) return null
  const segmentation = getReadyModelPath(db, diarizationModelId)
  const embedding = speakerEmbeddingRow(db, embeddingModelId)?.file_path
  return segmentation && embedding ? JSON.stringify({ segmentation, embedding }) : null
}

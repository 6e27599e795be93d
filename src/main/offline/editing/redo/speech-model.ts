import type { Db } from '@main/database/statements'
import {
  type FinalPassModel,
  resolveFinalPassModel,
} from '@main/offline/live-session/final-pass/final-transcript-runner'
import { listReadyModels } from '@main/offline/models/ready-models'

/** The general models, the more accurate later. */
const BY_ACCURACY = ['tiny', 'base', 'small', 'medium', 'large-v3-turbo', 'large-v3'].map((size) => `whisper-${size}`)

/** The model that files are transcribed with, or the most accurate one on this computer if that is better. */
export function chooseRedoModel(db: Db, usualModelId: string | null, isAccurate: boolean): FinalPassModel | null {
  const usual = resolveFinalPassModel(db, usualModelId)
  return (isAccurate && accurateSttModel(db, usual?.modelId ?? usualModelId)) || usual
}

/** Null when no ready model is more accurate than the usual one. */
function accurateSttModel(db: Db, usualModelId: string | null): FinalPassModel | null {
  const rankOf = (modelId: string | null) => BY_ACCURACY.indexOf(modelId ?? '')
  const [best] = listReadyModels(db).sort((a, b) => rankOf(b.model_id) - rankOf(a.model_id))
  const isBetter = best && rankOf(best.model_id) > rankOf(usualModelId)
  return isBetter ? { modelId: best.model_id, modelPath: best.file_path } : null
}

import { readAiConsent } from '@main/database/ai-consent'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { getReadyModelPath, listReadyModels } from '@main/offline/models/ready-models'
import type { UserId } from '@shared/ids'

const LOCAL_PREFIX = 'local-'
const AUTOMATIC = 'local-qwen3-auto'
const SIZE_ORDER = ['0.6b', '2b', '4b', '8b', '9b', '27b', '35b']

/** The ready model that the default-AI setting names. Null when the setting prefers the cloud or is unset. */
export function resolveLocalLlmIdFromSetting(db: Db): string | null {
  const setting = readSetting(db, 'offline_default_ai_model')
  if (!setting?.startsWith(LOCAL_PREFIX)) return null
  return setting === AUTOMATIC ? largestReadyLlm(db) : ifReady(db, setting.slice(LOCAL_PREFIX.length))
}

/** The model here that writes a recording's summary. Null when that is up to cloud AI, or there is no model. */
export function pickSummaryModel(db: Db, userId: UserId): string | null {
  const isCloudDeclined = readAiConsent(db, userId) === 'denied'
  return resolveLocalLlmIdFromSetting(db) ?? (isCloudDeclined ? largestReadyLlm(db) : null)
}

export function prefersCloudAi(db: Db): boolean {
  const setting = readSetting(db, 'offline_default_ai_model')
  return Boolean(setting) && !setting?.startsWith(LOCAL_PREFIX)
}

/** Chapters are only ever written here, so any ready model will do. */
export function pickLocalChaptersModel(db: Db, preferred?: string | null): string | null {
  return ifReady(db, preferred) ?? resolveLocalLlmIdFromSetting(db) ?? largestReadyLlm(db)
}

export function largestReadyLlm(db: Db): string | null {
  return listReadyLlms(db).at(-1) ?? null
}

/** Smallest first. */
export function listReadyLlms(db: Db): string[] {
  const ids = listReadyModels(db).map((model) => model.model_id)
  const llmIds = ids.filter((id) => id.toLowerCase().startsWith('qwen3'))
  return llmIds.sort((a, b) => sizeRank(a) - sizeRank(b))
}

function ifReady(db: Db, modelId?: string | null): string | null {
  return modelId && getReadyModelPath(db, modelId) ? modelId : null
}

/** A size that is not in the list belongs to a newer model, and counts as the largest. */
function sizeRank(modelId: string): number {
  const rank = SIZE_ORDER.findIndex((size) => modelId.toLowerCase().includes(size))
  return rank < 0 ? SIZE_ORDER.length : rank
}

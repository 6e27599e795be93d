import { existsSync } from 'node:fs'
import { getModelState, listModelStates } from '@main/database/models/model-states'
import type { Db } from '@main/database/statements'
import type { OfflineModelStateRow } from '@shared/models/model-state'

export type ReadyModel = OfflineModelStateRow & { state: 'ready'; file_path: string }

/** The file to load, or null unless the model is ready and its file is there. */
export function getReadyModelPath(db: Db, modelId: string): string | null {
  const row = getModelState(db, modelId)
  return isUsable(row) ? row.file_path : null
}

/** The models that can be loaded now, smallest first. */
export function listReadyModels(db: Db): ReadyModel[] {
  return listModelStates(db).filter(isUsable)
}

export function isUsable(row: OfflineModelStateRow | null): row is ReadyModel {
  return row?.state === 'ready' && row.file_path !== null && existsSync(row.file_path)
}

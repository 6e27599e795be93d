/** Brings the rows into line with the disk. Each function returns the ids that it changed. */
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import {
  listModelStates,
  markModelFailed,
  markModelRestored,
  markModelUnavailable,
} from '@main/database/models/model-states'
import type { Db } from '@main/database/statements'
import {
  isDownloadUnderWay,
  MODEL_DOWNLOAD_INTERRUPTED_ERROR_TEXT,
  MODEL_FILE_MISSING_ERROR_TEXT,
  type OfflineModelStateRow,
} from '@shared/models/model-state'

/** The part files stay, so that a retry resumes them. */
export function reconcileStrandedDownloads(db: Db, isInProgress: (modelId: string) => boolean): string[] {
  return changeEach(db, ({ model_id, state }) => {
    if (!isDownloadUnderWay(state) || isInProgress(model_id)) return false
    markModelFailed(db, model_id, MODEL_DOWNLOAD_INTERRUPTED_ERROR_TEXT)
    return true
  })
}

export function reconcileMissingModelFiles(db: Db): string[] {
  return changeEach(db, ({ model_id, state, file_path }) => {
    if (state !== 'ready' || !file_path || existsSync(file_path)) return false
    if (existsSync(dirname(file_path))) markModelFailed(db, model_id, MODEL_FILE_MISSING_ERROR_TEXT)
    else markModelUnavailable(db, model_id)
    return true
  })
}

/** A file also counts as missing while its folder is the mount point of an absent drive, so those come back too. */
export function restoreReachableModelFiles(db: Db): string[] {
  return changeEach(db, ({ model_id, state, file_path, error_text, sha256_actual }) => {
    if (state !== 'failed' || !sha256_actual || !file_path || !existsSync(file_path)) return false
    if (error_text === MODEL_FILE_MISSING_ERROR_TEXT) markModelUnavailable(db, model_id)
    return markModelRestored(db, model_id)
  })
}

function changeEach(db: Db, change: (row: OfflineModelStateRow) => boolean): string[] {
  return listModelStates(db).flatMap((row) => (change(row) ? row.model_id : []))
}

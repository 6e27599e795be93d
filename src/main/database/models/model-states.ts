/** A row for each model whose download was started. Every user of this computer shares the files. */
import { MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT, type OfflineModelStateRow } from '@shared/models/model-state'
import { type Db, execute, selectAll, selectRow } from '../statements'

type NewRow = Pick<OfflineModelStateRow, 'model_id' | 'state'> & Partial<OfflineModelStateRow>

const COLUMNS = [
  'model_id',
  'state',
  'downloaded_bytes',
  'total_bytes',
  'sha256_actual',
  'sha256_expected',
  'file_path',
  'manifest_version',
  'error_text',
] as const

const UPSERT = `
  INSERT OR REPLACE INTO offline_models_state (${COLUMNS.join(', ')}, updated_at)
  VALUES (${COLUMNS.map(() => '?').join(', ')}, ?)`

/** Replaces the whole row: a column that is left out becomes null. */
export function upsertModelState(db: Db, row: NewRow): void {
  execute(db, UPSERT, ...COLUMNS.map((column) => row[column] ?? null), row.updated_at ?? Date.now())
}

export function getModelState(db: Db, modelId: string): OfflineModelStateRow | null {
  return selectRow(db, 'SELECT * FROM offline_models_state WHERE model_id = ?', modelId)
}

/** Smallest first, so that the last ready model of a kind is its largest. Needs no catalogue. */
export function listModelStates(db: Db): OfflineModelStateRow[] {
  return selectAll(db, 'SELECT * FROM offline_models_state ORDER BY total_bytes, model_id')
}

export function markModelDownloading(
  db: Db,
  download: Pick<
    OfflineModelStateRow,
    'model_id' | 'downloaded_bytes' | 'total_bytes' | 'sha256_expected' | 'manifest_version' | 'file_path'
  >,
): void {
  upsertModelState(db, { ...download, state: 'downloading' })
}

export function updateDownloadProgress(db: Db, modelId: string, downloadedBytes: number): void {
  update(db, modelId, 'downloaded_bytes = ?', downloadedBytes)
}

export function markModelChecking(db: Db, modelId: string, state: 'verifying' | 'smoke_testing'): void {
  update(db, modelId, 'state = ?', state)
}

export function markModelReady(db: Db, modelId: string, filePath: string, sha256: string): void {
  const changes = "state = 'ready', file_path = ?, sha256_actual = ?, downloaded_bytes = total_bytes, error_text = NULL"
  update(db, modelId, changes, filePath, sha256)
}

/** Inserts the row when there is none. */
export function markModelFailed(db: Db, modelId: string, errorText: string): void {
  if (update(db, modelId, "state = 'failed', error_text = ?", errorText)) return
  upsertModelState(db, { model_id: modelId, state: 'failed', error_text: errorText })
}

/** The row keeps its path, so that the model comes back with its drive. */
export function markModelUnavailable(db: Db, modelId: string): void {
  markModelFailed(db, modelId, MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT)
}

/** Undoes `markModelUnavailable`, and no other failure. */
export function markModelRestored(db: Db, modelId: string): boolean {
  const sql = `
    UPDATE offline_models_state SET state = 'ready', error_text = NULL, updated_at = ?
    WHERE model_id = ? AND state = 'failed' AND error_text = ? AND file_path IS NOT NULL`
  return execute(db, sql, Date.now(), modelId, MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT) === 1
}

export function setModelFilePath(db: Db, modelId: string, filePath: string): boolean {
  return update(db, modelId, 'file_path = ?', filePath)
}

export function deleteModelState(db: Db, modelId: string): boolean {
  return execute(db, 'DELETE FROM offline_models_state WHERE model_id = ?', modelId) === 1
}

function update(db: Db, modelId: string, changes: string, ...values: unknown[]): boolean {
  const sql = `UPDATE offline_models_state SET ${changes}, updated_at = ? WHERE model_id = ?`
  return execute(db, sql, ...values, Date.now(), modelId) === 1
}

/** Which model files are on this computer, and how their downloads went. */

export type OfflineModelState = 'not_downloaded' | 'downloading' | 'verifying' | 'smoke_testing' | 'ready' | 'failed'

export interface OfflineModelStateRow {
  model_id: string
  state: OfflineModelState
  downloaded_bytes: number | null
  total_bytes: number | null
  sha256_actual: string | null
  sha256_expected: string | null
  /** Where the file is, whichever folder that is. Nobody builds a model's path from the folder. */
  file_path: string | null
  manifest_version: string | null
  /** Why it failed, to be shown as it stands. */
  error_text: string | null
  updated_at: number
}

// Stored rows are matched on these three texts, so a new wording needs a migration.
export const MODEL_FOLDER_UNAVAILABLE_ERROR_TEXT =
  'The folder that holds this model cannot be reached. Connect its drive, or go back to the default folder.'
export const MODEL_FILE_MISSING_ERROR_TEXT = 'The file of this model is gone. Press Retry to download it again.'
export const MODEL_DOWNLOAD_INTERRUPTED_ERROR_TEXT = 'The download was interrupted. Press Retry to continue it.'

export function isDownloadUnderWay(state: OfflineModelState | undefined): boolean {
  return state === 'downloading' || state === 'verifying' || state === 'smoke_testing'
}

export interface ModelDownloadProgress {
  modelId: string
  downloadedBytes: number
  totalBytes: number
  /** 0 to 100, not rounded. */
  percent: number
}

export interface ModelDownloadComplete {
  modelId: string
  filePath: string
  sha256: string
}

export interface ModelDownloadFailure {
  modelId: string
  /** A sentence to show. */
  error: string
  /** One of the downloader's, or `folder_unavailable`, `bad_magic`, `smoke_test_failed` or `unknown`. */
  code: string
}

export interface ModelDownloadQueue {
  /** The ids that wait, in order. */
  queue: string[]
  active: string | null
}

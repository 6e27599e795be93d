import type { IpcSuccessResult } from '@shared/results'
import { request } from '../operations'

export type SaveQueueStatus =
  'pending_upload' | 'uploading_incremental' | 'uploading' | 'uploaded' | 'enhancing' | 'complete' | 'failed'

export interface SaveQueueRow {
  id: string
  user_id: string | null
  status: SaveQueueStatus
  retry_count: number
  error_message: string | null
  title: string | null
  notes_markdown: string | null
  transcript_json: string | null
  attendees_json: string | null
  template_id: string | null
  model_id: string | null
  project_id: string | null
  skip_enhance: 0 | 1
  streaming_session_id: string | null
  speaker_names_json: string | null
  backup_id: string | null
  audio_path: string | null
  transcript_id: string | null
  media_id: string | null
  enhanced_markdown: string | null
  r2_upload_id: string | null
  r2_storage_path: string | null
  r2_parts_json: string | null
  last_part_at: number | null
  offline_json: string | null
  created_at: number
  updated_at: number
}

export interface R2PartRecord {
  partNumber: number
  ETag: string
  sizeBytes: number
}

export interface IncrementalUploadState {
  uploadId: string
  storagePath: string
  parts: R2PartRecord[]
  lastPartAt: number | null
}

export const saveQueue = {
  insert:
    request<(row: Pick<SaveQueueRow, 'id'> & Partial<SaveQueueRow>) => IpcSuccessResult<{ inserted: boolean }>>(
      'save-queue:insert',
    ),
  get: request<(id: string) => SaveQueueRow | null>('save-queue:get'),
  update: request<(id: string, changes: Partial<SaveQueueRow>) => IpcSuccessResult>('save-queue:update'),
  delete: request<(id: string) => IpcSuccessResult>('save-queue:delete'),
  getPending: request<() => SaveQueueRow[]>('save-queue:get-pending'),
  getAllNonComplete: request<() => SaveQueueRow[]>('save-queue:get-all-non-complete'),
  markCompleted:
    request<
      (
        id: string,
        options?: { enhancedMarkdown?: string | null; allowFromUploading?: boolean },
      ) => IpcSuccessResult<{ status: 'completed' | 'noop' }, { code?: string; details?: unknown }>
    >('save-queue:mark-completed'),
  recordIncrementalPart: request<
    (upload: {
      sessionId: string
      uploadId: string
      storagePath: string
      part: R2PartRecord
    }) => IpcSuccessResult<{ totalParts: number; totalBytes: number }>
  >('save-queue:record-incremental-part'),
  getIncrementalState: request<(sessionId: string) => IpcSuccessResult<{ state: IncrementalUploadState | null }>>(
    'save-queue:get-incremental-state',
  ),
}

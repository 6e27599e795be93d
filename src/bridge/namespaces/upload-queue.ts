import { request } from '../operations'

export interface UploadQueueRow {
  id: string
  session_id: string
  friendly_name: string
  status: 'pending' | 'uploading' | 'completed' | 'failed'
  phase: 'extracting' | 'audio' | 'video' | 'screenshots' | 'transcription' | null
  progress: number
  video_media_id: string | null
  audio_media_id: string | null
  server_session_id: string | null
  duration: number | null
  error: string | null
  retry_count: number
  is_native_recording: 0 | 1
  created_at: number
  updated_at: number
  kind: 'screen' | 'meeting-video' | 'file'
  next_attempt_at: number | null
  audio_pending_media_id: string | null
  video_pending_media_id: string | null
  audio_attempt: number
  video_attempt: number
  screenshots_posted: string | null
}

export const uploadQueue = {
  getAll: request<() => UploadQueueRow[]>('upload-queue:get-all'),
  enqueue:
    request<(row: Pick<UploadQueueRow, 'id' | 'session_id' | 'friendly_name'> & Partial<UploadQueueRow>) => void>(
      'upload-queue:enqueue',
    ),
  update: request<(id: string, changes: Partial<UploadQueueRow>) => void>('upload-queue:update'),
  remove: request<(id: string) => void>('upload-queue:remove'),
  clearCompleted: request<() => void>('upload-queue:clear-completed'),
}

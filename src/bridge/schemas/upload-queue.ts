import * as z from 'zod'
import { count, flag, id } from './common'

const text = z.string().nullable()

export const row = z.object({
  id,
  session_id: id,
  friendly_name: z.string(),
  status: z.enum(['pending', 'uploading', 'completed', 'failed']),
  phase: z.enum(['extracting', 'audio', 'video', 'screenshots', 'transcription']).nullable(),
  progress: z.number(),
  video_media_id: text,
  audio_media_id: text,
  server_session_id: text,
  duration: z.number().nullable(),
  error: text,
  retry_count: count,
  is_native_recording: flag,
  created_at: z.number(),
  updated_at: z.number(),
  kind: z.enum(['screen', 'meeting-video', 'file']),
  next_attempt_at: z.number().nullable(),
  audio_pending_media_id: text,
  video_pending_media_id: text,
  audio_attempt: count,
  video_attempt: count,
  screenshots_posted: text,
})

export const changes = row.partial()

export const newRow = changes.required({ id: true, session_id: true, friendly_name: true })

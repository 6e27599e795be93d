import * as z from 'zod'
import { count, flag, id } from './common'

const text = z.string().nullable()

export const status = z.enum([
  'pending_upload',
  'uploading_incremental',
  'uploading',
  'uploaded',
  'enhancing',
  'complete',
  'failed',
])

export const row = z.object({
  id,
  user_id: text,
  status,
  retry_count: count,
  error_message: text,
  title: text,
  notes_markdown: text,
  transcript_json: text,
  attendees_json: text,
  template_id: text,
  model_id: text,
  project_id: text,
  skip_enhance: flag,
  streaming_session_id: text,
  speaker_names_json: text,
  backup_id: text,
  audio_path: text,
  transcript_id: text,
  media_id: text,
  enhanced_markdown: text,
  r2_upload_id: text,
  r2_storage_path: text,
  r2_parts_json: text,
  last_part_at: z.number().nullable(),
  offline_json: text,
  created_at: z.number(),
  updated_at: z.number(),
})

export const changes = row.partial()

export const newRow = changes.extend({ id })

export const completion = z.object({ enhancedMarkdown: text.optional(), allowFromUploading: z.boolean().optional() })

export const part = z.object({ partNumber: z.int().positive(), ETag: z.string().min(1), sizeBytes: count })

export const uploadedPart = z.object({ sessionId: id, uploadId: id, storagePath: z.string(), part })

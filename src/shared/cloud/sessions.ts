/** So long the trash keeps a recording, in the account and on a computer alike. */
export const TRASH_RETENTION_DAYS = 30

export type MediaStatus = 'uploading' | 'uploaded' | 'queued' | 'processing' | 'completed' | 'failed'

export function isTranscribing(status: MediaStatus | null | undefined): boolean {
  return status === 'queued' || status === 'processing'
}

/** One recording as the cloud holds it, from its first byte on. Its transcript comes later. */
export interface WorkSession {
  id: string
  name: string
  status: 'active' | 'completed' | 'failed'
  media_status: MediaStatus | null
  has_transcript: boolean
  transcript_id: string | null
  audio_media_id: string | null
  video_media_id: string | null
  project_id: string | null
  source_type: string
  duration_sec: number | null
  /** Where the service knows how far an upload is. */
  cloud_upload_progress_percent?: number | null
  settings: { streamingSessionId?: string }
  created_at: string
  updated_at: string
  /** When it was moved to the trash. */
  deleted_at: string | null
  /** In the trash: after that it is deleted for good. */
  kept_until?: string
}

/** `GET /sessions?projectId&limit` and `GET /sessions/trash`, newest first. */
export interface SessionsReply {
  sessions: WorkSession[]
}

/**
 * `GET /sessions/emptied?after=ID`: the transcripts that the trash has deleted for good after that one, in this order. No
 * other answer says that a recording is gone for good.
 */
export interface EmptiedRecordings {
  transcriptIds: string[]
  /** Names the last repair of the service's store that may have lost recordings. */
  repairedAt?: string
}

/** `PATCH /sessions/:id`, which returns the session. A null `project_id` takes it out of its collection. */
export interface SessionChanges {
  name?: string
  project_id?: string | null
}

/** `GET /sessions/stats` */
export interface SessionsStats {
  totalSessions: number
  totalDurationSeconds: number
  weekSessions: number
}

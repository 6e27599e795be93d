/** A row of `recording_sessions`: one capture and its temporary files. */
import type { UserId } from '../ids'
import type { Seconds } from '../time/durations'

export type SessionStatus = 'recording' | 'stopped' | 'uploading' | 'uploaded' | 'failed' | 'discarded'

export interface RecordingSessionRow {
  id: string
  session_id: string
  user_id: UserId | null
  status: SessionStatus
  recording_type: 'live' | 'screen'
  friendly_name: string | null
  /** A copy of the status, unless a writer gives one of its own. */
  phase: string | null
  temp_dir: string | null
  temp_video_path: string | null
  temp_audio_path: string | null
  mp4_path: string | null
  /** The picture is shown this much later, since an echo canceller has delayed the sound. */
  video_delay_sec: Seconds | null
  /** The sound began this much before the picture, and is left out until then. */
  audio_lead_sec: Seconds | null
  /** The picture began this much after the sound, all of which is kept. */
  video_lag_sec: Seconds | null
  /** What the person has cut off, all trims together. */
  cut_start_sec: Seconds | null
  cut_end_sec: Seconds | null
  /** Who is to transcribe it, as was chosen when it started. */
  start_engine: 'cloud' | 'local' | null
  /** Empty: it is detected. */
  start_language: string | null
  duration_sec: number | null
  file_size_bytes: number | null
  screenshot_count: number
  screenshots: string | null
  video_media_id: string | null
  audio_media_id: string | null
  transcript_id: string | null
  upload_queue_id: string | null
  created_at: number
  updated_at: number
  uploaded_at: number | null
  files_released_at: number | null
}

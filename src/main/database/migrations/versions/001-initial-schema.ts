/*
 * Creates the table of recording sessions, with the paths, media ids and counts that belong to
 * each.
 */
import type { Migration } from '../migration'

/**
 * `session_id` is unique beside the primary key, so a second row for the same session is refused
 * even under a new `id`.
 */
export default {
  version: 1,
  name: 'initial_schema',
  sql: `
    CREATE TABLE IF NOT EXISTS recording_sessions (
      id TEXT PRIMARY KEY NOT NULL,
      session_id TEXT NOT NULL UNIQUE,
      user_id TEXT,
      phase TEXT,
      temp_video_path TEXT,
      temp_audio_path TEXT,
      mp4_path TEXT,
      duration_sec REAL,
      screenshot_count INTEGER NOT NULL DEFAULT 0,
      screenshots TEXT,
      video_media_id TEXT,
      audio_media_id TEXT,
      transcript_id TEXT,
      upload_queue_id TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
  `,
} satisfies Migration

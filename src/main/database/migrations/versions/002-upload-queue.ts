/*
 * Creates the upload queue, with indexes to read it by status in order of age and by session.
 */
import type { Migration } from '../migration'

/**
 * SQLite cannot alter a CHECK in place, so allowing a fifth status means rebuilding the table.
 * `session_id` is not unique: one session may have several uploads.
 */
export default {
  version: 2,
  name: 'upload_queue',
  sql: `
    CREATE TABLE IF NOT EXISTS upload_queue (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT,
      session_id TEXT NOT NULL,
      friendly_name TEXT NOT NULL,
      status TEXT NOT NULL CHECK (status IN ('pending', 'uploading', 'completed', 'failed')),
      phase TEXT,
      progress INTEGER NOT NULL DEFAULT 0,
      video_media_id TEXT,
      audio_media_id TEXT,
      server_session_id TEXT,
      duration REAL,
      error TEXT,
      retry_count INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_upload_queue_status ON upload_queue (status, created_at);
    CREATE INDEX IF NOT EXISTS idx_upload_queue_session ON upload_queue (session_id);
  `,
} satisfies Migration

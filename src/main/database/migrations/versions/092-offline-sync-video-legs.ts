/*
 * Creates a table that tracks the video upload of a synced recording, with its own state and
 * retries. The key is the staging id alone, so a recording has one row, whichever user it belongs
 * to.
 */
import type { Migration } from '../migration'

export default {
  version: 92,
  name: 'offline_sync_video_legs',
  sql: `
    CREATE TABLE IF NOT EXISTS offline_sync_video_legs (
      client_staging_id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      server_media_id TEXT NOT NULL,
      staging_json_path TEXT NOT NULL,
      state TEXT NOT NULL,
      retry_count INTEGER NOT NULL DEFAULT 0,
      next_attempt_at INTEGER NOT NULL DEFAULT 0,
      error_text TEXT,
      upload_original INTEGER NOT NULL DEFAULT 0,
      video_pending_media_id TEXT,
      video_media_id TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
  `,
} satisfies Migration

/*
 * Creates the table of staged recordings that wait to be synced, with their staging files, server
 * ids and retries.
 */
import type { Migration } from '../migration'

/**
 * `client_staging_id` is unique, so the same staged item cannot be queued twice under different
 * ids. `surface` may be null despite its CHECK, because SQLite fails a CHECK only when it is
 * false, and a null comparison is neither true nor false.
 */
export default {
  version: 27,
  name: 'offline_pending_sync',
  sql: `
    CREATE TABLE IF NOT EXISTS offline_pending_sync (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      state TEXT NOT NULL CHECK (state IN ('enriching', 'pending', 'uploading', 'synced', 'failed')),
      staging_json_path TEXT NOT NULL,
      staging_audio_path TEXT,
      duration_seconds REAL NOT NULL,
      language TEXT NOT NULL DEFAULT 'en',
      stt_model_id TEXT NOT NULL,
      client_staging_id TEXT NOT NULL UNIQUE,
      server_transcript_id TEXT,
      server_media_id TEXT,
      retry_count INTEGER NOT NULL DEFAULT 0,
      error_text TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      cloud_sync_opted_out INTEGER NOT NULL DEFAULT 0,
      surface TEXT CHECK (surface IN ('pick-file', 'social-media', 'cloud-import', 'live-record', 'meeting-live')),
      source_filename TEXT
    );
    CREATE INDEX IF NOT EXISTS idx_offline_pending_sync_user ON offline_pending_sync (user_id, state, created_at);
  `,
} satisfies Migration

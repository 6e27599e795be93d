/*
 * Creates the table that records how far each offline model has come, from download to ready or
 * failed.
 */
import type { Migration } from '../migration'

/**
 * `model_id` is the key, so a repeated download has to update its row. Sizes and hashes may be
 * null while they are unknown.
 */
export default {
  version: 25,
  name: 'offline_models_state',
  sql: `
    CREATE TABLE IF NOT EXISTS offline_models_state (
      model_id TEXT PRIMARY KEY NOT NULL,
      state TEXT NOT NULL
        CHECK (state IN ('not_downloaded', 'downloading', 'verifying', 'smoke_testing', 'ready', 'failed')),
      downloaded_bytes INTEGER,
      total_bytes INTEGER,
      sha256_actual TEXT,
      sha256_expected TEXT,
      file_path TEXT,
      manifest_version TEXT,
      error_text TEXT,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_offline_models_state_state ON offline_models_state (state);
  `,
} satisfies Migration

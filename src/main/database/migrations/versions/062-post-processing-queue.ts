/*
 * Creates a queue of post-processing jobs, each tied to a transcript and a user, with progress,
 * retries and times. The index orders jobs by creation within a status, so the oldest job in a
 * given status is found without a sort. Start and completion times may stay null.
 */
import type { Migration } from '../migration'

export default {
  version: 62,
  name: 'add_post_processing_queue_for_background_qwen3_toggle_apply',
  sql: `
    CREATE TABLE IF NOT EXISTS post_processing_queue (
      id TEXT PRIMARY KEY NOT NULL,
      transcript_id TEXT NOT NULL,
      user_id TEXT NOT NULL,
      toggles_json TEXT NOT NULL DEFAULT '{}',
      target_language TEXT,
      display_name TEXT,
      source_text TEXT,
      status TEXT NOT NULL,
      progress_pct INTEGER NOT NULL DEFAULT 0,
      error_message TEXT,
      retry_count INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      started_at INTEGER,
      completed_at INTEGER
    );
    CREATE INDEX IF NOT EXISTS idx_post_processing_queue_status ON post_processing_queue (status, created_at);
  `,
} satisfies Migration

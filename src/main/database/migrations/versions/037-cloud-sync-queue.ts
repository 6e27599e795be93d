/*
 * Creates a queue of sync jobs per user, with the bookkeeping for retries. The index narrows by
 * user, then state, then retry time. A job without `next_retry_at` holds null, which a plain `<=`
 * never matches.
 */
import type { Migration } from '../migration'

export default {
  version: 37,
  name: 'cloud_sync_queue',
  sql: `
    CREATE TABLE IF NOT EXISTS cloud_sync_queue (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      type TEXT NOT NULL,
      state TEXT NOT NULL,
      payload_json TEXT NOT NULL,
      server_id TEXT,
      attempt_count INTEGER NOT NULL DEFAULT 0,
      error_text TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      next_retry_at INTEGER
    );
    CREATE INDEX IF NOT EXISTS idx_cloud_sync_queue_user ON cloud_sync_queue (user_id, state, next_retry_at);
  `,
} satisfies Migration

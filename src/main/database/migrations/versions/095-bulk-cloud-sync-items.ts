/*
 * Creates the items of bulk sync runs. `batch_id` is not part of the key, so a recording has one
 * row per user and can't be in two batches at once.
 */
import type { Migration } from '../migration'

export default {
  version: 95,
  name: 'bulk_cloud_sync_items',
  sql: `
    CREATE TABLE IF NOT EXISTS bulk_cloud_sync_items (
      user_id TEXT NOT NULL,
      client_staging_id TEXT NOT NULL,
      batch_id TEXT NOT NULL,
      level TEXT NOT NULL,
      state TEXT NOT NULL,
      name TEXT,
      error_text TEXT,
      media_pending INTEGER NOT NULL DEFAULT 0,
      queued_at INTEGER NOT NULL,
      started_at INTEGER,
      finished_at INTEGER,
      PRIMARY KEY (user_id, client_staging_id)
    );
  `,
} satisfies Migration

/*
 * Creates a table for videos compressed ahead of syncing, one row per recording, with the source's
 * size and modification time. REAL keeps the fractions of a millisecond that Node's `mtimeMs` can
 * have.
 */
import type { Migration } from '../migration'

export default {
  version: 93,
  name: 'sync_video_precompress',
  sql: `
    CREATE TABLE IF NOT EXISTS sync_video_precompress (
      client_staging_id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      video_path TEXT NOT NULL,
      state TEXT NOT NULL,
      error_text TEXT,
      output_path TEXT,
      output_bytes INTEGER,
      quality TEXT,
      source_size INTEGER,
      source_mtime_ms REAL,
      made_at INTEGER,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
  `,
} satisfies Migration

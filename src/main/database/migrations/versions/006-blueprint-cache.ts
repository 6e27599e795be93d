/*
 * Creates the cache of blueprints, one row for each id.
 */
import type { Migration } from '../migration'

/**
 * Flags are integers that default to 0, since SQLite has no boolean type. `user_id`, `emoji` and
 * `sections_json` may be null, so readers must allow for that.
 */
export default {
  version: 6,
  name: 'blueprint_cache',
  sql: `
    CREATE TABLE IF NOT EXISTS blueprint_cache (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT,
      name TEXT NOT NULL,
      emoji TEXT,
      category TEXT NOT NULL DEFAULT '',
      meeting_context TEXT NOT NULL DEFAULT '',
      sections_json TEXT,
      is_builtin INTEGER NOT NULL DEFAULT 0,
      is_public INTEGER NOT NULL DEFAULT 0,
      usage_count INTEGER NOT NULL DEFAULT 0,
      cached_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
  `,
} satisfies Migration

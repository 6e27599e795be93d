/*
 * Creates a table that holds prompts per user, with their parts in separate columns and their tags
 * as a JSON list. `created_at`, `updated_at` and `last_used_at` are text, while `cached_at` is an
 * integer, so they can't be compared as times without converting one kind first.
 */
import type { Migration } from '../migration'

export default {
  version: 41,
  name: 'prompt_cache',
  sql: `
    CREATE TABLE IF NOT EXISTS prompt_cache (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      name TEXT NOT NULL,
      display_name TEXT NOT NULL,
      description TEXT,
      category TEXT,
      tags_json TEXT NOT NULL DEFAULT '[]',
      role TEXT,
      context TEXT,
      task TEXT NOT NULL DEFAULT '',
      input_placeholder TEXT NOT NULL DEFAULT '{{INPUT}}',
      output_format TEXT,
      constraints TEXT,
      template_raw TEXT NOT NULL DEFAULT '',
      is_favorite INTEGER NOT NULL DEFAULT 0,
      is_system INTEGER NOT NULL DEFAULT 0,
      usage_count INTEGER NOT NULL DEFAULT 0,
      last_used_at TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      cached_at INTEGER NOT NULL
    );
  `,
} satisfies Migration

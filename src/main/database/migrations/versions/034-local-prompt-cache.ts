/*
 * Creates a plain key-value table. The primary key allows one row per key, so a repeated key must
 * replace its row.
 */
import type { Migration } from '../migration'

export default {
  version: 34,
  name: 'local_prompt_cache',
  sql: `
    CREATE TABLE IF NOT EXISTS local_prompt_cache (
      key TEXT PRIMARY KEY NOT NULL,
      value TEXT NOT NULL,
      updated_at INTEGER NOT NULL
    );
  `,
} satisfies Migration

/*
 * Creates a table with one row of matches per user and recording, so a newer result must replace
 * the older one.
 */
import type { Migration } from '../migration'

export default {
  version: 83,
  name: 'local_voice_matches',
  sql: `
    CREATE TABLE IF NOT EXISTS local_voice_matches (
      user_id TEXT NOT NULL,
      client_staging_id TEXT NOT NULL,
      match_key TEXT NOT NULL,
      matches_json TEXT NOT NULL,
      updated_at INTEGER NOT NULL,
      PRIMARY KEY (user_id, client_staging_id)
    );
  `,
} satisfies Migration

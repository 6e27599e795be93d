/*
 * Creates one table of voice settings, with one row per user, and one of voiceprints, keyed by
 * user and profile together. The same profile can therefore be stored for two users.
 * `opt_in_choice` may stay null, unlike `opted_in`, which starts at 0.
 */
import type { Migration } from '../migration'

export default {
  version: 82,
  name: 'local_voiceprints',
  sql: `
    CREATE TABLE IF NOT EXISTS local_voice_settings (
      user_id TEXT PRIMARY KEY NOT NULL,
      opted_in INTEGER NOT NULL DEFAULT 0,
      opt_in_choice INTEGER,
      default_on_notice INTEGER NOT NULL DEFAULT 0,
      available INTEGER NOT NULL DEFAULT 0,
      enrolled INTEGER NOT NULL DEFAULT 0,
      thresholds_json TEXT,
      updated_at INTEGER NOT NULL
    );

    CREATE TABLE IF NOT EXISTS local_voiceprints (
      user_id TEXT NOT NULL,
      profile_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      name TEXT,
      model TEXT NOT NULL,
      embedding BLOB NOT NULL,
      synced_at INTEGER NOT NULL,
      person TEXT,
      PRIMARY KEY (user_id, profile_id)
    );
  `,
} satisfies Migration

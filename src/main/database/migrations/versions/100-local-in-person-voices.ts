/*
 * Creates a table of voices with their embeddings. A row can't be stored without the time of
 * consent, the versions of its texts and who gave it, while the clip of the consent may be
 * missing.
 */
import type { Migration } from '../migration'

export default {
  version: 100,
  name: 'local_in_person_voices',
  sql: `
    CREATE TABLE IF NOT EXISTS local_in_person_voices (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      name TEXT NOT NULL,
      person_key TEXT,
      model TEXT NOT NULL,
      embedding BLOB NOT NULL,
      sealed INTEGER NOT NULL DEFAULT 0,
      consented_at INTEGER NOT NULL,
      last_seen_at INTEGER,
      card_version TEXT NOT NULL,
      consent_version TEXT NOT NULL,
      consent_by TEXT NOT NULL,
      language TEXT,
      consent_clip BLOB
    );
  `,
} satisfies Migration

import type { Migration } from '../migration'

/** A meeting and its WAV backup exist long before the save row that names their owner. */
export default {
  version: 119,
  name: 'recording_owners',
  addColumns: [{ table: 'meeting_sessions', column: 'user_id', definition: 'TEXT' }],
  sql: `
    CREATE TABLE IF NOT EXISTS wav_backup_owners (
      session_id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL
    );
  `,
} satisfies Migration

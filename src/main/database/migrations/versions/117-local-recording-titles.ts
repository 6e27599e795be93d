/*
 * Creates a table of titles per recording. The title may be null, but `file_version` must be
 * given.
 */
import type { Migration } from '../migration'

export default {
  version: 117,
  name: 'local_recording_titles',
  sql: `
    CREATE TABLE IF NOT EXISTS local_recording_titles (
      staging_id TEXT PRIMARY KEY NOT NULL,
      title TEXT,
      file_version TEXT NOT NULL
    );
  `,
} satisfies Migration

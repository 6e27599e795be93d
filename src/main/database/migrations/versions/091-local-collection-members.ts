/*
 * Creates the links between recordings and projects. The three-part key lets a recording be in
 * several projects, but once in each.
 */
import type { Migration } from '../migration'

export default {
  version: 91,
  name: 'local_collection_members',
  sql: `
    CREATE TABLE IF NOT EXISTS local_collection_members (
      user_id TEXT NOT NULL,
      project_id TEXT NOT NULL,
      client_staging_id TEXT NOT NULL,
      added_at INTEGER NOT NULL,
      PRIMARY KEY (user_id, project_id, client_staging_id)
    );
  `,
} satisfies Migration

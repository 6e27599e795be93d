/*
 * Creates the key-value table of settings, whose primary key lets the INSERT OR IGNORE of
 * `seedSettings` skip stored ones.
 */
import type { Migration } from '../migration'

export default {
  version: 7,
  name: 'desktop_settings',
  sql: `
    CREATE TABLE IF NOT EXISTS desktop_settings (
      key TEXT PRIMARY KEY NOT NULL,
      value TEXT NOT NULL,
      updated_at INTEGER NOT NULL
    );
  `,
} satisfies Migration

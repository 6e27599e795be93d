/*
 * Creates a table limited to one row: the CHECK pins `id` to 1, and a second run leaves the stored
 * time alone.
 */
import type { Migration } from '../migration'

export default {
  version: 26,
  name: 'desktop_offline_state',
  sql: `
    CREATE TABLE IF NOT EXISTS desktop_offline_state (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      last_health_check_ok_at INTEGER
    );
    INSERT OR IGNORE INTO desktop_offline_state (id) VALUES (1);
  `,
} satisfies Migration

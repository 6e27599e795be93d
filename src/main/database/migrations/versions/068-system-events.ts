/*
 * Creates a log of events with their details as JSON text. An event may have no user. The index
 * serves lookups by type, or by type and user.
 */
import type { Migration } from '../migration'

export default {
  version: 68,
  name: 'system_events',
  sql: `
    CREATE TABLE IF NOT EXISTS system_events (
      id TEXT PRIMARY KEY NOT NULL,
      event_type TEXT NOT NULL,
      source TEXT NOT NULL,
      severity TEXT NOT NULL,
      payload_json TEXT NOT NULL,
      user_id TEXT,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_system_events_type ON system_events (event_type, user_id);
  `,
} satisfies Migration

/*
 * Gives pending recordings a sync scope. Existing rows first get 'text' by default, then the
 * UPDATE turns opted-out ones to 'local'.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 71,
  name: 'offline_default_sync_level',
  addColumns: [{ table: 'offline_pending_sync', column: 'sync_scope', definition: "TEXT NOT NULL DEFAULT 'text'" }],
  sql: `
    UPDATE offline_pending_sync SET sync_scope = 'local' WHERE cloud_sync_opted_out = 1;
    ${seedSettings({ offline_default_sync_level: 'text' })}
  `,
} satisfies Migration

/*
 * Adds a nullable text column to `offline_pending_sync`; rows already there read null.
 */
import type { Migration } from '../migration'

export default {
  version: 35,
  name: 'offline_pending_sync_translated_to',
  addColumns: [{ table: 'offline_pending_sync', column: 'translated_to', definition: 'TEXT' }],
} satisfies Migration

/*
 * Adds a nullable `trashed_at` to pending recordings; existing rows read null there.
 */
import type { Migration } from '../migration'

export default {
  version: 81,
  name: 'offline_pending_sync_trash',
  addColumns: [{ table: 'offline_pending_sync', column: 'trashed_at', definition: 'INTEGER' }],
} satisfies Migration

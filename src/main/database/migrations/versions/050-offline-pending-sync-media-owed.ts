/*
 * Adds two columns for media still to upload. SQLite accepts a new NOT NULL column only with a
 * non-null default, hence the 0.
 */
import type { Migration } from '../migration'

export default {
  version: 50,
  name: 'offline_pending_sync_media_owed',
  addColumns: [
    { table: 'offline_pending_sync', column: 'media_upload_pending', definition: 'INTEGER NOT NULL DEFAULT 0' },
    { table: 'offline_pending_sync', column: 'audio_media_id', definition: 'TEXT' },
  ],
} satisfies Migration

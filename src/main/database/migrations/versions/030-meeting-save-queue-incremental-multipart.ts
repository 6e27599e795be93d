/*
 * Adds four nullable columns to the save queue of v24, so rows already queued hold null in them.
 * Without `sql`, the runner executes an empty string and records the version.
 */
import type { Migration } from '../migration'

export default {
  version: 30,
  name: 'meeting_save_queue_incremental_multipart',
  addColumns: [
    { table: 'meeting_save_queue', column: 'r2_upload_id', definition: 'TEXT' },
    { table: 'meeting_save_queue', column: 'r2_storage_path', definition: 'TEXT' },
    { table: 'meeting_save_queue', column: 'r2_parts_json', definition: 'TEXT' },
    { table: 'meeting_save_queue', column: 'last_part_at', definition: 'INTEGER' },
  ],
} satisfies Migration

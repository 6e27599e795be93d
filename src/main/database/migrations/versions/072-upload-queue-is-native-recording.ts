/*
 * Adds a flag to the upload queue; uploads queued earlier count as 0.
 */
import type { Migration } from '../migration'

export default {
  version: 72,
  name: 'upload_queue_is_native_recording',
  addColumns: [{ table: 'upload_queue', column: 'is_native_recording', definition: 'INTEGER NOT NULL DEFAULT 0' }],
} satisfies Migration

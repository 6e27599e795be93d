/*
 * Adds a nullable `client_staging_id` to the transcribe queue; jobs queued earlier have none.
 */
import type { Migration } from '../migration'

export default {
  version: 51,
  name: 'offline_transcribe_queue_staging_id',
  addColumns: [{ table: 'offline_transcribe_queue', column: 'client_staging_id', definition: 'TEXT' }],
} satisfies Migration

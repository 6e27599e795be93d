/*
 * Links queued meeting saves to a streaming session and indexes that link. The column must exist
 * before the index is made.
 */
import type { Migration } from '../migration'

export default {
  version: 84,
  name: 'meeting_save_queue_streaming_session_id',
  addColumns: [{ table: 'meeting_save_queue', column: 'streaming_session_id', definition: 'TEXT' }],
  sql: 'CREATE INDEX IF NOT EXISTS idx_meeting_save_queue_streaming ON meeting_save_queue (streaming_session_id);',
} satisfies Migration

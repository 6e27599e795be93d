import { type Migration, NOW_MS } from '../migration'

/**
 * A chat that the person has made private stays so, whatever is written in it later. Those that other computers have made
 * private are told by a pull from the beginning. A recording that was made private on its way to the cloud is so by now
 * only once a job has told the cloud.
 */
export default {
  version: 122,
  name: 'chat_levels',
  addColumns: [{ table: 'cached_ai_chat_sessions', column: 'sync_scope', definition: 'TEXT' }],
  sql: `
    UPDATE cached_ai_chat_sessions SET sync_scope = 'local' WHERE id IN (
      SELECT payload_json ->> 'resourceId' FROM cloud_sync_queue
      WHERE type = 'scope_flip' AND json_valid(payload_json)
        AND coalesce(payload_json ->> 'newScope', payload_json ->> 'toScope') IN ('private', 'local')
    );
    DELETE FROM sync_state WHERE key = 'ai_chat_last_sync_at';
    INSERT OR IGNORE INTO cloud_sync_queue (id, user_id, type, state, payload_json, created_at, updated_at)
    SELECT 'cloud-sync-level-' || id, user_id, 'scope_flip', 'pending',
           json_object('resourceType', 'transcript', 'resourceId', server_transcript_id, 'fromScope', 'text', 'toScope', 'local'),
           ${NOW_MS}, ${NOW_MS}
    FROM offline_pending_sync WHERE server_transcript_id IS NOT NULL AND sync_scope = 'local';
  `,
} satisfies Migration

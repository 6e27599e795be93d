/*
 * Lets uploads keep their progress in the database, with separate pending ids and attempt counts
 * for audio and video. Rows queued earlier become kind 'screen' with no attempts, and their
 * `next_attempt_at` of 0 lies before any present time. Recording sessions get nullable times for
 * upload and file release.
 */
import type { Migration } from '../migration'

export default {
  version: 90,
  name: 'screen_upload_durability',
  addColumns: [
    { table: 'upload_queue', column: 'kind', definition: "TEXT NOT NULL DEFAULT 'screen'" },
    { table: 'upload_queue', column: 'next_attempt_at', definition: 'INTEGER DEFAULT 0' },
    { table: 'upload_queue', column: 'audio_pending_media_id', definition: 'TEXT' },
    { table: 'upload_queue', column: 'video_pending_media_id', definition: 'TEXT' },
    { table: 'upload_queue', column: 'audio_attempt', definition: 'INTEGER NOT NULL DEFAULT 0' },
    { table: 'upload_queue', column: 'video_attempt', definition: 'INTEGER NOT NULL DEFAULT 0' },
    { table: 'upload_queue', column: 'screenshots_posted', definition: 'TEXT' },
    { table: 'recording_sessions', column: 'uploaded_at', definition: 'INTEGER' },
    { table: 'recording_sessions', column: 'files_released_at', definition: 'INTEGER' },
  ],
} satisfies Migration

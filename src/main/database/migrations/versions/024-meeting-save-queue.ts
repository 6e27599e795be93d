/*
 * Creates the queue that tracks the saving of a meeting from upload through enhancing to
 * completion or failure. A row carries the notes, transcript and audio path beside the ids and
 * status.
 */
import type { Migration } from '../migration'

/**
 * A row inserted without a status starts as 'pending_upload', and one outside the listed values is
 * refused. Code that introduces a new status needs a migration that rebuilds this table first.
 */
export default {
  version: 24,
  name: 'meeting_save_queue',
  sql: `
    CREATE TABLE IF NOT EXISTS meeting_save_queue (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT,
      status TEXT NOT NULL DEFAULT 'pending_upload' CHECK (
        status IN ('pending_upload', 'uploading_incremental', 'uploading', 'uploaded', 'enhancing', 'complete', 'failed')
      ),
      retry_count INTEGER NOT NULL DEFAULT 0,
      error_message TEXT,
      title TEXT,
      notes_markdown TEXT,
      transcript_json TEXT,
      attendees_json TEXT,
      template_id TEXT,
      model_id TEXT,
      project_id TEXT,
      skip_enhance INTEGER NOT NULL DEFAULT 0,
      backup_id TEXT,
      audio_path TEXT,
      transcript_id TEXT,
      media_id TEXT,
      enhanced_markdown TEXT,
      offline_json TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_meeting_save_queue_user ON meeting_save_queue (user_id, status);
    CREATE INDEX IF NOT EXISTS idx_meeting_save_queue_transcript ON meeting_save_queue (transcript_id);
  `,
} satisfies Migration

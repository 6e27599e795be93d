/*
 * Creates the queue of transcription jobs, indexed to read those of one status in the order they
 * were queued.
 */
import type { Migration } from '../migration'

/**
 * `status` has neither a default nor a CHECK, so each insert must supply one. `opts` defaults to
 * an empty JSON object, which still parses.
 */
export default {
  version: 33,
  name: 'offline_transcribe_queue',
  sql: `
    CREATE TABLE IF NOT EXISTS offline_transcribe_queue (
      job_id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      audio_path TEXT NOT NULL,
      opts TEXT NOT NULL DEFAULT '{}',
      status TEXT NOT NULL,
      enqueued_at INTEGER NOT NULL,
      started_at INTEGER,
      completed_at INTEGER,
      error_message TEXT,
      source_panel TEXT NOT NULL,
      display_name TEXT
    );
    CREATE INDEX IF NOT EXISTS idx_offline_transcribe_queue_status ON offline_transcribe_queue (status, enqueued_at);
  `,
} satisfies Migration

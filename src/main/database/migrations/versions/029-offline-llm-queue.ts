/*
 * Creates a queue of language model requests that keeps payload, result and error in the same row.
 */
import type { Migration } from '../migration'

/**
 * `state` has no CHECK, so the writing code alone keeps its values consistent. One index reads a
 * state by age, the other a user's rows by last change.
 */
export default {
  version: 29,
  name: 'offline_llm_queue',
  sql: `
    CREATE TABLE IF NOT EXISTS offline_llm_queue (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      source TEXT NOT NULL,
      state TEXT NOT NULL,
      payload_json TEXT NOT NULL DEFAULT '{}',
      result_text TEXT,
      error_text TEXT,
      attempt_count INTEGER NOT NULL DEFAULT 0,
      elapsed_ms INTEGER,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_offline_llm_queue_state ON offline_llm_queue (state, created_at);
    CREATE INDEX IF NOT EXISTS idx_offline_llm_queue_user ON offline_llm_queue (user_id, updated_at);
  `,
} satisfies Migration

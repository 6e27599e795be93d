/*
 * Creates local chat sessions and their messages, indexed by a user's last change and by a
 * session's time.
 */
import type { Migration } from '../migration'

/**
 * Unlike the meeting messages of v9, these are deleted with their session, but only while foreign
 * keys are enforced. The runner turns that off, so a later migration that deletes sessions must
 * delete their messages too, or the orphan check stops it.
 */
export default {
  version: 32,
  name: 'local_chat',
  sql: `
    CREATE TABLE IF NOT EXISTS local_chat_sessions (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      title TEXT,
      source_transcript_id TEXT,
      model_used TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      synced_to_server INTEGER NOT NULL DEFAULT 0,
      server_session_id TEXT
    );
    CREATE INDEX IF NOT EXISTS idx_local_chat_sessions_user ON local_chat_sessions (user_id, updated_at);

    CREATE TABLE IF NOT EXISTS local_chat_messages (
      id TEXT PRIMARY KEY NOT NULL,
      session_id TEXT NOT NULL REFERENCES local_chat_sessions (id) ON DELETE CASCADE,
      role TEXT NOT NULL,
      content TEXT NOT NULL,
      tokens_in INTEGER,
      tokens_out INTEGER,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_local_chat_messages_session ON local_chat_messages (session_id, created_at);
  `,
} satisfies Migration

/*
 * Creates the chat messages of meetings, indexed by session and time.
 */
import type { Migration } from '../migration'

/**
 * The reference has no ON DELETE action, so an enforced foreign key refuses to delete a meeting
 * that still has messages.
 */
export default {
  version: 9,
  name: 'meeting_chat_messages',
  sql: `
    CREATE TABLE IF NOT EXISTS meeting_chat_messages (
      id TEXT PRIMARY KEY NOT NULL,
      session_id TEXT NOT NULL REFERENCES meeting_sessions (id),
      role TEXT NOT NULL,
      content TEXT NOT NULL,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_meeting_chat_messages_session ON meeting_chat_messages (session_id, created_at);
  `,
} satisfies Migration

import type { Migration } from '../migration'

/** A chat message has no foreign key: a pull can bring it before its chat. */
export default {
  version: 40,
  name: 'outbound_queue_and_cached_entities',
  sql: `
    CREATE TABLE IF NOT EXISTS outbound_operation_queue (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      entity_type TEXT NOT NULL,
      entity_id TEXT NOT NULL,
      op_type TEXT NOT NULL,
      payload TEXT NOT NULL,
      status TEXT NOT NULL,
      retries INTEGER NOT NULL DEFAULT 0,
      sent_at INTEGER,
      next_retry_at INTEGER,
      last_error TEXT,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_outbound_operation_queue_user
      ON outbound_operation_queue (user_id, status, created_at);

    CREATE TABLE IF NOT EXISTS cached_ai_chat_sessions (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      server_id TEXT,
      title TEXT NOT NULL DEFAULT '',
      model TEXT NOT NULL DEFAULT '',
      transcript_id TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      synced_at INTEGER,
      deleted INTEGER NOT NULL DEFAULT 0,
      deleted_at INTEGER
    );

    CREATE TABLE IF NOT EXISTS cached_ai_chat_messages (
      id TEXT PRIMARY KEY NOT NULL,
      session_id TEXT NOT NULL,
      server_id TEXT,
      role TEXT NOT NULL,
      content TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      synced_at INTEGER,
      deleted INTEGER NOT NULL DEFAULT 0,
      deleted_at INTEGER
    );
    CREATE INDEX IF NOT EXISTS idx_cached_ai_chat_messages_session ON cached_ai_chat_messages (session_id);

    CREATE TABLE IF NOT EXISTS cached_prompts (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      server_id TEXT,
      title TEXT NOT NULL DEFAULT '',
      body TEXT NOT NULL DEFAULT '',
      tags TEXT NOT NULL DEFAULT '[]',
      is_favorite INTEGER NOT NULL DEFAULT 0,
      usage_count INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      synced_at INTEGER,
      deleted INTEGER NOT NULL DEFAULT 0,
      deleted_at INTEGER
    );

    CREATE TABLE IF NOT EXISTS cached_folders (
      id TEXT PRIMARY KEY NOT NULL,
      user_id TEXT NOT NULL,
      server_id TEXT,
      name TEXT NOT NULL DEFAULT '',
      color TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      synced_at INTEGER,
      deleted INTEGER NOT NULL DEFAULT 0,
      deleted_at INTEGER
    );
  `,
} satisfies Migration

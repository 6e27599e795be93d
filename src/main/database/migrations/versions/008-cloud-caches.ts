import type { Migration } from '../migration'

/** `search_id` is a transcript's rowid in the search index. Its detail and its index entry go with its list row. */
export default {
  version: 8,
  name: 'cloud_caches',
  sql: `
    CREATE TABLE IF NOT EXISTS cached_sessions (
      id TEXT PRIMARY KEY NOT NULL,
      data TEXT NOT NULL,
      name TEXT,
      status TEXT,
      created_at TEXT,
      updated_at TEXT,
      cached_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_cached_sessions_created ON cached_sessions (created_at);

    CREATE TABLE IF NOT EXISTS cached_transcripts (
      search_id INTEGER PRIMARY KEY,
      id TEXT NOT NULL UNIQUE,
      data TEXT NOT NULL,
      media_id TEXT,
      file_name TEXT,
      created_at TEXT,
      cached_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_cached_transcripts_media ON cached_transcripts (media_id);

    CREATE TABLE IF NOT EXISTS cached_transcript_details (
      id TEXT PRIMARY KEY NOT NULL,
      data TEXT NOT NULL,
      cached_at INTEGER NOT NULL
    );

    CREATE VIRTUAL TABLE IF NOT EXISTS transcripts_fts USING fts5 (
      transcript_id UNINDEXED, title, text, tokenize = 'unicode61 remove_diacritics 2'
    );

    CREATE TRIGGER IF NOT EXISTS cached_transcripts_deleted AFTER DELETE ON cached_transcripts BEGIN
      DELETE FROM cached_transcript_details WHERE id = old.id;
      DELETE FROM transcripts_fts WHERE rowid = old.search_id;
    END;

    CREATE TABLE IF NOT EXISTS cache_entries (
      key TEXT PRIMARY KEY NOT NULL,
      owner TEXT,
      data TEXT NOT NULL,
      cached_at INTEGER NOT NULL
    );

    CREATE TABLE IF NOT EXISTS sync_state (
      key TEXT PRIMARY KEY NOT NULL,
      value TEXT,
      updated_at INTEGER NOT NULL
    );
  `,
} satisfies Migration

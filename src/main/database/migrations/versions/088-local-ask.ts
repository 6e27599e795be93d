import type { Migration } from '../migration'

/** The triggers keep the index in step with the passages, also while a salvage copies them. */
export default {
  version: 88,
  name: 'local_ask',
  sql: `
    CREATE TABLE IF NOT EXISTS local_ask_sources (
      user_id TEXT NOT NULL,
      recording_id TEXT NOT NULL,
      origin TEXT NOT NULL,
      title TEXT,
      recorded_at INTEGER,
      signature TEXT NOT NULL,
      PRIMARY KEY (user_id, recording_id)
    );

    CREATE TABLE IF NOT EXISTS local_ask_passages (
      id INTEGER PRIMARY KEY,
      user_id TEXT NOT NULL,
      recording_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      start_ms INTEGER,
      title TEXT NOT NULL DEFAULT '',
      body TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_local_ask_passages_recording ON local_ask_passages (user_id, recording_id);

    CREATE VIRTUAL TABLE IF NOT EXISTS local_ask_fts USING fts5 (
      title, body, content = 'local_ask_passages', content_rowid = 'id', tokenize = 'unicode61 remove_diacritics 2'
    );

    CREATE TRIGGER IF NOT EXISTS local_ask_passages_inserted AFTER INSERT ON local_ask_passages BEGIN
      INSERT INTO local_ask_fts (rowid, title, body) VALUES (new.id, new.title, new.body);
    END;
    CREATE TRIGGER IF NOT EXISTS local_ask_passages_deleted AFTER DELETE ON local_ask_passages BEGIN
      INSERT INTO local_ask_fts (local_ask_fts, rowid, title, body) VALUES ('delete', old.id, old.title, old.body);
    END;
    CREATE TRIGGER IF NOT EXISTS local_ask_passages_updated AFTER UPDATE ON local_ask_passages BEGIN
      INSERT INTO local_ask_fts (local_ask_fts, rowid, title, body) VALUES ('delete', old.id, old.title, old.body);
      INSERT INTO local_ask_fts (rowid, title, body) VALUES (new.id, new.title, new.body);
    END;
  `,
} satisfies Migration

CREATE TABLE collections (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  name TEXT NOT NULL,
  slug TEXT NOT NULL,
  color TEXT NOT NULL,
  kind TEXT NOT NULL DEFAULT 'custom',
  brief TEXT,
  aliases_json TEXT NOT NULL DEFAULT '[]',
  created_at TEXT NOT NULL,
  archived_at TEXT,
  deleted_at TEXT
) STRICT;
CREATE INDEX collections_by_user ON collections (user_id);

CREATE TABLE collection_members (
  session_id TEXT NOT NULL REFERENCES work_sessions ON DELETE CASCADE,
  collection_id TEXT NOT NULL REFERENCES collections ON DELETE CASCADE,
  PRIMARY KEY (session_id, collection_id)
) STRICT;
CREATE INDEX collection_members_by_collection ON collection_members (collection_id);

CREATE TABLE filing_suggestions (
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  collection_id TEXT NOT NULL REFERENCES collections ON DELETE CASCADE,
  confidence REAL NOT NULL,
  evidence TEXT,
  suggested_at TEXT NOT NULL,
  PRIMARY KEY (transcript_id, collection_id)
) STRICT;
CREATE INDEX filing_suggestions_by_collection ON filing_suggestions (collection_id);

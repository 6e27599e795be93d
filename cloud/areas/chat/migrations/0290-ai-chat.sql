-- Questions about finished recordings.
CREATE TABLE chat_sessions (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  title TEXT,
  model_profile TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX chat_sessions_by_user ON chat_sessions (user_id, updated_at);

CREATE TABLE chat_sources (
  chat_session_id TEXT NOT NULL REFERENCES chat_sessions ON DELETE CASCADE,
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  PRIMARY KEY (chat_session_id, transcript_id)
) STRICT;
CREATE INDEX chat_sources_by_transcript ON chat_sources (transcript_id);

-- A chat goes with the last recording that it is about.
CREATE TRIGGER chat_without_sources_is_deleted AFTER DELETE ON chat_sources
WHEN NOT EXISTS (SELECT 1 FROM chat_sources WHERE chat_session_id = old.chat_session_id)
BEGIN
  DELETE FROM chat_sessions WHERE id = old.chat_session_id;
END;

CREATE TABLE chat_messages (
  id TEXT PRIMARY KEY,
  chat_session_id TEXT NOT NULL REFERENCES chat_sessions ON DELETE CASCADE,
  role TEXT NOT NULL,
  content TEXT NOT NULL,
  citations_json TEXT NOT NULL DEFAULT '[]',
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX chat_messages_by_session ON chat_messages (chat_session_id);

CREATE TABLE work_sessions (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  name TEXT NOT NULL,
  source_type TEXT NOT NULL,
  duration_sec REAL,
  streaming_session_id TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  deleted_at TEXT
) STRICT;
CREATE INDEX work_sessions_newest_first ON work_sessions (user_id, created_at DESC, id DESC);

CREATE TABLE media (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES work_sessions ON DELETE CASCADE,
  kind TEXT NOT NULL CHECK (kind IN ('audio', 'video')),
  status TEXT NOT NULL,
  UNIQUE (session_id, kind)
) STRICT;

CREATE TABLE transcripts (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL UNIQUE REFERENCES work_sessions ON DELETE CASCADE,
  media_id TEXT NOT NULL UNIQUE REFERENCES media ON DELETE CASCADE,
  status TEXT NOT NULL,
  language TEXT,
  processing_mode TEXT NOT NULL,
  sync_scope TEXT NOT NULL,
  one_liner TEXT,
  summary_markdown TEXT,
  suggested_name TEXT,
  speakers_json TEXT NOT NULL,
  attendees_json TEXT NOT NULL,
  topics_json TEXT NOT NULL
) STRICT;

-- Apart from the transcripts, so that a list never reads past hours of words.
CREATE TABLE transcript_contents (
  transcript_id TEXT PRIMARY KEY REFERENCES transcripts ON DELETE CASCADE,
  segments_json TEXT NOT NULL,
  action_items_json TEXT NOT NULL
) STRICT;

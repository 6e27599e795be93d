CREATE TABLE streaming_sessions (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  -- The device that records. Its key to the relay ends with its sign-in.
  auth_session_id TEXT REFERENCES auth_sessions ON DELETE SET NULL,
  relay_key_hash TEXT NOT NULL UNIQUE,
  language TEXT,
  project_ids_json TEXT NOT NULL,
  calendar_event_id TEXT,
  calendar_series_id TEXT,
  translation_target TEXT NOT NULL,
  translation_on INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  discarded_at TEXT
) STRICT;

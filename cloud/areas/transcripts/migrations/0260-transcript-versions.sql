-- Of a recording that was transcribed again: how that went, and the text that is not shown now.
CREATE TABLE transcript_versions (
  media_id TEXT PRIMARY KEY REFERENCES media ON DELETE CASCADE,
  run_status TEXT NOT NULL CHECK (run_status IN ('requested', 'completed', 'failed')),
  requested_at TEXT NOT NULL,
  showing TEXT NOT NULL DEFAULT 'original' CHECK (showing IN ('original', 'latest')),
  other_text_json TEXT
) STRICT;

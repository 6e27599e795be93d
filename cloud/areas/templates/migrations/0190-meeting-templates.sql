CREATE TABLE meeting_templates (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  name TEXT NOT NULL,
  emoji TEXT,
  category TEXT NOT NULL,
  meeting_context TEXT NOT NULL,
  sections_json TEXT NOT NULL,
  created_at TEXT NOT NULL
) STRICT;

CREATE INDEX meeting_templates_by_user ON meeting_templates (user_id);

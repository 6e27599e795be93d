CREATE TABLE transcript_notes (
  transcript_id TEXT PRIMARY KEY REFERENCES transcripts ON DELETE CASCADE,
  content_markdown TEXT NOT NULL,
  enhanced_content TEXT,
  enhanced_at TEXT,
  template_id TEXT
) STRICT;

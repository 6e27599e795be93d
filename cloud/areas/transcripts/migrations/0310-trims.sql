-- What is left of a recording, in seconds of the whole. Its text and its media are stored uncut.
CREATE TABLE transcript_trims (
  transcript_id TEXT PRIMARY KEY REFERENCES transcripts ON DELETE CASCADE,
  start_sec REAL NOT NULL,
  end_sec REAL NOT NULL CHECK (end_sec > start_sec),
  whole_sec REAL NOT NULL,
  trimmed_at TEXT NOT NULL
) STRICT;

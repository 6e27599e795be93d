-- Names that a model proposed for voices. A refused one is kept, so that it is not proposed again.
CREATE TABLE speaker_suggestions (
  id TEXT PRIMARY KEY,
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  label TEXT NOT NULL,
  name TEXT NOT NULL,
  confidence TEXT NOT NULL,
  reason TEXT NOT NULL,
  decision TEXT CHECK (decision IN ('accepted', 'rejected')),
  UNIQUE (transcript_id, label, name)
) STRICT;

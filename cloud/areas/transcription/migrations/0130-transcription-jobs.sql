-- A row stays until its job has ended, so a restart takes it up again.
CREATE TABLE transcription_jobs (
  media_id TEXT PRIMARY KEY REFERENCES media ON DELETE CASCADE,
  language TEXT,
  -- What a live transcript lacks. Empty for a recording without text, of which everything is transcribed.
  unheard_json TEXT NOT NULL
) STRICT;

ALTER TABLE transcripts ADD COLUMN speech_model TEXT;

-- JSON: how the words are written down.
ALTER TABLE transcription_jobs ADD COLUMN options_json TEXT NOT NULL DEFAULT '{}';

-- 1: the recording has its text, and is transcribed again from its beginning.
ALTER TABLE transcription_jobs ADD COLUMN is_repeat INTEGER NOT NULL DEFAULT 0;

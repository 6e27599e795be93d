-- 1: the text stays, and only its speakers are found again.
ALTER TABLE transcription_jobs ADD COLUMN only_speakers INTEGER NOT NULL DEFAULT 0;

-- What the last run was for. Null: another text.
ALTER TABLE transcript_versions ADD COLUMN run_purpose TEXT;

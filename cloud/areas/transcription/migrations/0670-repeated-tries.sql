-- How often the job has failed and was to be tried again.
ALTER TABLE transcription_jobs ADD COLUMN failures INTEGER NOT NULL DEFAULT 0;

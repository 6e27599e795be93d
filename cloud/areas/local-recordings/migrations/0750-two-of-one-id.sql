-- Two files of the same length and size have the same staging id. `sent_by` tells them apart.
CREATE TABLE sent_recordings (
  transcript_id TEXT PRIMARY KEY REFERENCES transcripts ON DELETE CASCADE,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  client_staging_id TEXT NOT NULL,
  words_at TEXT,
  sent_by TEXT
) STRICT;
INSERT INTO sent_recordings (transcript_id, user_id, client_staging_id, words_at, sent_by)
SELECT transcript_id, user_id, client_staging_id, words_at, sent_by FROM local_recordings;
DROP TABLE local_recordings;
ALTER TABLE sent_recordings RENAME TO local_recordings;
CREATE INDEX local_recordings_by_staging_id ON local_recordings (user_id, client_staging_id);

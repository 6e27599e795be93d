-- The transcripts that came from a computer, by the id that the recording has there.
CREATE TABLE local_recordings (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  client_staging_id TEXT NOT NULL,
  transcript_id TEXT NOT NULL UNIQUE REFERENCES transcripts ON DELETE CASCADE,
  PRIMARY KEY (user_id, client_staging_id)
) STRICT;

-- How long it has been in the Trash, as far as that is counted yet. Null outside it.
ALTER TABLE work_sessions ADD COLUMN trashed_ms INTEGER;

-- What the Trash has deleted for good, in that order. Computers delete their own copies of these, so nothing else belongs here.
CREATE TABLE emptied_recordings (
  number INTEGER PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  transcript_id TEXT NOT NULL UNIQUE
) STRICT;
CREATE INDEX emptied_recordings_by_user ON emptied_recordings (user_id, number);

-- For people with whom a trimmed recording is shared: silence in place of what its owner cut off.
CREATE TABLE cut_audio (
  media_id TEXT PRIMARY KEY REFERENCES media ON DELETE CASCADE,
  start_sec REAL NOT NULL,
  end_sec REAL NOT NULL,
  object_key TEXT NOT NULL
) STRICT;

CREATE TRIGGER cut_audio_leaves_file AFTER DELETE ON cut_audio
BEGIN
  INSERT INTO storage_garbage (object_key, upload_id) VALUES (old.object_key, NULL);
END;

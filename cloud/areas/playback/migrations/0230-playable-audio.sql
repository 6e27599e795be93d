-- A copy of a recording's sound that any player takes, made when somebody's could not play the original.
CREATE TABLE playable_audio (
  media_id TEXT PRIMARY KEY REFERENCES media ON DELETE CASCADE,
  object_key TEXT NOT NULL
) STRICT;

CREATE TRIGGER playable_audio_leaves_file AFTER DELETE ON playable_audio
BEGIN
  INSERT INTO storage_garbage (object_key, upload_id) VALUES (old.object_key, NULL);
END;

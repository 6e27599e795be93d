-- The sound of a streaming session on its way in. The rows of a session go when it is finalized or discarded.
CREATE TABLE live_uploads (
  id TEXT PRIMARY KEY,
  streaming_session_id TEXT NOT NULL REFERENCES streaming_sessions ON DELETE CASCADE,
  storage_path TEXT NOT NULL,
  content_type TEXT NOT NULL
) STRICT;
CREATE INDEX live_uploads_by_session ON live_uploads (streaming_session_id);

CREATE UNIQUE INDEX work_sessions_by_streaming_session ON work_sessions (user_id, streaming_session_id)
WHERE streaming_session_id IS NOT NULL;

CREATE TRIGGER live_upload_leaves_files AFTER DELETE ON live_uploads
BEGIN
  INSERT INTO storage_garbage (object_key, upload_id)
  VALUES (iif(EXISTS (SELECT 1 FROM media WHERE storage_path = old.storage_path), NULL, old.storage_path), old.id);
END;

CREATE TRIGGER discard_drops_live_uploads AFTER UPDATE OF discarded_at ON streaming_sessions
WHEN new.discarded_at IS NOT NULL
BEGIN
  DELETE FROM live_uploads WHERE streaming_session_id = new.id;
END;

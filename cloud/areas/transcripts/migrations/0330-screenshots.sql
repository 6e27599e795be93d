-- Of a work session rather than of its media, which another upload may replace.
CREATE TABLE screenshots (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES work_sessions ON DELETE CASCADE,
  timestamp_sec REAL NOT NULL,
  width INTEGER NOT NULL,
  height INTEGER NOT NULL,
  object_key TEXT NOT NULL,
  content_type TEXT NOT NULL,
  captured_at TEXT NOT NULL
) STRICT;
CREATE INDEX screenshots_by_session ON screenshots (session_id, timestamp_sec);

CREATE TRIGGER screenshot_leaves_file AFTER DELETE ON screenshots
BEGIN
  INSERT INTO storage_garbage (object_key, upload_id) VALUES (old.object_key, NULL);
END;

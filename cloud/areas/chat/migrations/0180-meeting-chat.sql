-- What was asked beside a live meeting. The finished recording finds it through its streaming session.
CREATE TABLE meeting_chat_messages (
  id TEXT PRIMARY KEY,
  streaming_session_id TEXT NOT NULL REFERENCES streaming_sessions ON DELETE CASCADE,
  role TEXT NOT NULL,
  content TEXT NOT NULL,
  model TEXT,
  input_chars INTEGER,
  output_chars INTEGER,
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX meeting_chat_by_session ON meeting_chat_messages (streaming_session_id);

CREATE TRIGGER discard_drops_meeting_chat AFTER UPDATE OF discarded_at ON streaming_sessions
WHEN new.discarded_at IS NOT NULL
BEGIN
  DELETE FROM meeting_chat_messages WHERE streaming_session_id = new.id;
END;

CREATE TRIGGER deleted_recording_drops_meeting_chat AFTER DELETE ON work_sessions
BEGIN
  DELETE FROM meeting_chat_messages WHERE streaming_session_id = old.streaming_session_id;
END;

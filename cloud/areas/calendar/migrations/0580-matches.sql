-- What the user said about a recording and a meeting of their calendar at that time. The meeting is kept as it was then:
-- it may be moved or deleted later, and its calendar disconnected.
CREATE TABLE calendar_answers (
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  provider TEXT NOT NULL,
  event_id TEXT NOT NULL,
  state TEXT NOT NULL CHECK (state IN ('confirmed', 'rejected')),
  title TEXT NOT NULL,
  starts_at INTEGER NOT NULL,
  ends_at INTEGER NOT NULL,
  attendees_json TEXT NOT NULL,
  PRIMARY KEY (transcript_id, provider, event_id)
) STRICT;

-- Each time somebody was asked for feedback.
CREATE TABLE feedback_requests (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  kind TEXT NOT NULL,
  platform TEXT NOT NULL,
  asked_at TEXT NOT NULL
) STRICT;
CREATE INDEX feedback_requests_by_user ON feedback_requests (user_id, kind, asked_at);

CREATE TABLE checkin_answers (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  mood TEXT NOT NULL,
  comment TEXT,
  answered_at TEXT NOT NULL
) STRICT;

CREATE TABLE review_outcomes (
  user_id TEXT PRIMARY KEY REFERENCES users ON DELETE CASCADE,
  outcome TEXT NOT NULL,
  reported_at TEXT NOT NULL
) STRICT;

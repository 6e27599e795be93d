CREATE TABLE announcements (
  id TEXT PRIMARY KEY,
  title TEXT NOT NULL,
  content TEXT NOT NULL,
  category TEXT NOT NULL,
  display_mode TEXT NOT NULL,
  created_at TEXT NOT NULL,
  ends_at TEXT
) STRICT;

CREATE TABLE announcement_reads (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  announcement_id TEXT NOT NULL REFERENCES announcements ON DELETE CASCADE,
  PRIMARY KEY (user_id, announcement_id)
) STRICT;

CREATE TABLE support_tickets (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  subject TEXT NOT NULL,
  user_unread_count INTEGER NOT NULL,
  created_at TEXT NOT NULL
) STRICT;

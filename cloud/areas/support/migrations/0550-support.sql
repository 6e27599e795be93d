-- Nobody could write a ticket before, so the early table has nothing to keep.
DROP TABLE support_tickets;

CREATE TABLE support_tickets (
  number INTEGER PRIMARY KEY AUTOINCREMENT,
  id TEXT NOT NULL UNIQUE,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  status TEXT NOT NULL,
  category TEXT NOT NULL,
  subject TEXT NOT NULL,
  created_at TEXT NOT NULL
) STRICT;

CREATE INDEX support_tickets_by_user ON support_tickets (user_id);

CREATE TABLE support_messages (
  id INTEGER PRIMARY KEY,
  ticket_id TEXT NOT NULL REFERENCES support_tickets (id) ON DELETE CASCADE,
  author TEXT, -- Of the support team; null for the person's own messages.
  content TEXT NOT NULL,
  sent_at TEXT NOT NULL,
  read_at TEXT
) STRICT;

CREATE INDEX support_messages_by_ticket ON support_messages (ticket_id);

CREATE TABLE support_attachments (
  object_key TEXT PRIMARY KEY,
  ticket_id TEXT NOT NULL REFERENCES support_tickets (id) ON DELETE CASCADE,
  message_id INTEGER REFERENCES support_messages ON DELETE CASCADE, -- Null until its message is sent.
  filename TEXT NOT NULL,
  content_type TEXT NOT NULL,
  size_bytes INTEGER NOT NULL
) STRICT;

CREATE INDEX support_attachments_by_ticket ON support_attachments (ticket_id);
CREATE INDEX support_attachments_by_message ON support_attachments (message_id);

CREATE TRIGGER support_attachment_deleted AFTER DELETE ON support_attachments BEGIN
  INSERT INTO storage_garbage (object_key) VALUES (old.object_key);
END;

CREATE TABLE article_ratings (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  article_id TEXT NOT NULL,
  is_helpful INTEGER NOT NULL,
  rated_at TEXT NOT NULL,
  PRIMARY KEY (user_id, article_id)
) STRICT;

-- In the order in which they were added.
CREATE TABLE vocabulary_terms (
  position INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  term_key TEXT NOT NULL,
  term TEXT NOT NULL,
  source TEXT,
  UNIQUE (user_id, term_key)
) STRICT;

-- Learned once, and taken back by the person.
CREATE TABLE vocabulary_refused (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  term_key TEXT NOT NULL,
  PRIMARY KEY (user_id, term_key)
) STRICT;

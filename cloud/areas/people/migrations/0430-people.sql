-- People are made from the names in recordings. Here is what the user has said about them, by the key of a name.

-- The recordings of one name count for another person.
CREATE TABLE person_aliases (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  key TEXT NOT NULL,
  name TEXT NOT NULL,
  person_key TEXT NOT NULL,
  person_name TEXT NOT NULL,
  created_at TEXT NOT NULL,
  PRIMARY KEY (user_id, key)
) STRICT;

CREATE TABLE person_facts (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  key TEXT NOT NULL,
  given_name TEXT,
  -- Empty for somebody without a company; null while the mail address decides.
  company_key TEXT,
  hidden INTEGER NOT NULL DEFAULT 0,
  not_person INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (user_id, key)
) STRICT;

CREATE TABLE person_emails (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  key TEXT NOT NULL,
  email TEXT NOT NULL,
  decision TEXT NOT NULL CHECK (decision IN ('confirm', 'reject')),
  PRIMARY KEY (user_id, key, email)
) STRICT;

-- Suggestions that the user turned down. A pair of `not_same` is never suggested as one person.
CREATE TABLE person_refusals (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  kind TEXT NOT NULL,
  key TEXT NOT NULL,
  other_key TEXT NOT NULL,
  PRIMARY KEY (user_id, kind, key, other_key)
) STRICT;

CREATE TABLE person_companies (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  key TEXT NOT NULL,
  name TEXT NOT NULL,
  PRIMARY KEY (user_id, key)
) STRICT;

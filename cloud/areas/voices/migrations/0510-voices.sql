-- Recorded voices: the user's own, and those of people who have agreed to it.
CREATE TABLE voice_samples (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  -- The key that People has for the person. Null for the user's own voice.
  person_key TEXT,
  name TEXT NOT NULL,
  email TEXT,
  -- Of the user's own samples, the one without which the others go too.
  is_main INTEGER NOT NULL DEFAULT 0,
  method TEXT NOT NULL CHECK (method IN ('device', 'recording', 'in_person', 'link')),
  -- Where it was recorded: the kind of device, or the platform of the application.
  device TEXT,
  channel TEXT,
  model TEXT NOT NULL,
  vector BLOB NOT NULL,
  seconds REAL NOT NULL,
  object_key TEXT,
  content_type TEXT,
  -- The spoken yes of somebody met in person.
  consent_object_key TEXT,
  -- Which words were agreed to, and how.
  consent_json TEXT NOT NULL,
  preferred INTEGER NOT NULL DEFAULT 0,
  is_new INTEGER NOT NULL DEFAULT 0,
  match_count INTEGER NOT NULL DEFAULT 0,
  last_matched_at TEXT,
  created_at TEXT NOT NULL,
  -- The link with which the person takes the voice back.
  withdraw_token_hash TEXT UNIQUE
) STRICT;
CREATE INDEX voice_samples_by_user ON voice_samples (user_id);

CREATE TRIGGER voice_samples_leave_files AFTER DELETE ON voice_samples
BEGIN
  INSERT INTO storage_garbage (object_key)
  SELECT value FROM json_each(json_array(old.object_key, old.consent_object_key)) WHERE value IS NOT NULL;
END;

-- Links with which people record their voice for a user, once.
CREATE TABLE voice_requests (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  person_key TEXT NOT NULL,
  name TEXT NOT NULL,
  -- Where an e-mail went.
  email TEXT,
  reason TEXT NOT NULL,
  locale TEXT,
  token_hash TEXT NOT NULL UNIQUE,
  -- A closed request is kept, so that nobody is written to again too soon.
  state TEXT NOT NULL DEFAULT 'open' CHECK (state IN ('open', 'approved', 'refused', 'cancelled')),
  created_at TEXT NOT NULL,
  expires_at TEXT NOT NULL
) STRICT;
CREATE INDEX voice_requests_by_user ON voice_requests (user_id);

-- Addresses whose owners want no such e-mail from anybody.
CREATE TABLE voice_do_not_contact (
  email TEXT PRIMARY KEY
) STRICT;

CREATE TABLE preferences (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  subject TEXT NOT NULL,
  choices_json TEXT NOT NULL,
  PRIMARY KEY (user_id, subject)
) STRICT;

CREATE TABLE public_settings (
  key TEXT PRIMARY KEY,
  audience TEXT NOT NULL CHECK (audience IN ('off', 'staff', 'everyone'))
) STRICT;
INSERT INTO public_settings (key, audience) VALUES ('desktop_aec_mode', 'staff');

CREATE TABLE client_events (
  id INTEGER PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  name TEXT NOT NULL,
  properties_json TEXT NOT NULL,
  client TEXT,
  received_at TEXT NOT NULL
) STRICT;
CREATE INDEX client_events_by_time ON client_events (received_at);

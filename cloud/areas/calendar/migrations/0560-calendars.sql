CREATE TABLE calendar_connections (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  provider TEXT NOT NULL CHECK (provider IN ('google', 'outlook')),
  -- 0 once the provider has ended the connection.
  is_valid INTEGER NOT NULL,
  -- 0 when the person connected the account and left out this permission.
  may_read INTEGER NOT NULL,
  PRIMARY KEY (user_id, provider)
) STRICT;

CREATE TABLE hidden_calendars (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  calendar_id TEXT NOT NULL,
  PRIMARY KEY (user_id, calendar_id)
) STRICT;

-- The meetings of the calendars that stand in for a provider's. They stay when the connection ends.
CREATE TABLE calendar_events (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  provider TEXT NOT NULL,
  title TEXT NOT NULL,
  -- In ms. A whole day begins at midnight in UTC, as providers send it.
  starts_at INTEGER NOT NULL,
  ends_at INTEGER NOT NULL,
  is_all_day INTEGER NOT NULL,
  is_weekly INTEGER NOT NULL,
  attendees_json TEXT NOT NULL,
  meeting_url TEXT
) STRICT;
CREATE INDEX calendar_events_by_start ON calendar_events (user_id, provider, starts_at);

CREATE TABLE storage_connections (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  provider TEXT NOT NULL,
  connected_at TEXT NOT NULL,
  PRIMARY KEY (user_id, provider)
) STRICT;

-- What the person is being asked in their browser. The token stands in the address.
CREATE TABLE storage_requests (
  token_hash TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  provider TEXT NOT NULL,
  expires_at TEXT NOT NULL
) STRICT;

CREATE TABLE transcript_recipients (
  id TEXT PRIMARY KEY,
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  email TEXT NOT NULL,
  invited_at TEXT NOT NULL,
  UNIQUE (transcript_id, email)
) STRICT;
CREATE INDEX transcript_recipients_by_email ON transcript_recipients (email);

CREATE TABLE transcript_links (
  transcript_id TEXT PRIMARY KEY REFERENCES transcripts ON DELETE CASCADE,
  token TEXT NOT NULL UNIQUE,
  enabled INTEGER NOT NULL,
  require_auth INTEGER NOT NULL
) STRICT;

-- Who may read whose recording. An address counts only once its owner has confirmed it.
CREATE VIEW shared_transcripts AS
SELECT transcript_id, session_id, user_id AS owner_id, viewer.id AS viewer_id
FROM transcript_recipients AS recipient
JOIN users AS viewer ON viewer.email = recipient.email AND viewer.confirmed_at IS NOT NULL
JOIN transcripts ON transcripts.id = transcript_id
JOIN work_sessions AS session ON session.id = session_id
WHERE sync_scope NOT IN ('private', 'local') AND deleted_at IS NULL;

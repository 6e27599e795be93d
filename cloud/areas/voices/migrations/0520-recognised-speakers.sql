-- Speakers who got their name because the service knows their voice. A name that was changed since no longer counts.
CREATE TABLE recognised_speakers (
  id TEXT PRIMARY KEY,
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  label TEXT NOT NULL,
  name TEXT NOT NULL,
  is_user INTEGER NOT NULL,
  UNIQUE (transcript_id, label)
) STRICT;

-- What became of the offer to record the own voice on another kind of device.
CREATE TABLE voice_prompts (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  device_class TEXT NOT NULL,
  outcome TEXT NOT NULL,
  PRIMARY KEY (user_id, device_class)
) STRICT;

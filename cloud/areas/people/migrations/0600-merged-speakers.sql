-- Speakers who were given the name that a merge has kept. Undoing the merge gives them back their own.
CREATE TABLE person_merged_speakers (
  user_id TEXT NOT NULL,
  alias_key TEXT NOT NULL,
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  label TEXT NOT NULL,
  name TEXT NOT NULL,
  given_name TEXT NOT NULL,
  PRIMARY KEY (transcript_id, label),
  FOREIGN KEY (user_id, alias_key) REFERENCES person_aliases (user_id, key) ON DELETE CASCADE
) STRICT;
CREATE INDEX person_merged_speakers_by_alias ON person_merged_speakers (user_id, alias_key);

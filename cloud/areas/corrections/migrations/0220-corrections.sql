-- Which words were corrected to which, and where: after a few transcripts the dictionary learns the term.
CREATE TABLE corrections (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  heard TEXT NOT NULL,
  meant TEXT NOT NULL,
  PRIMARY KEY (user_id, heard, meant, transcript_id)
) STRICT;

-- The recordings that an answer quotes. When one of them is deleted for good, the answer goes too.
CREATE TABLE chat_citations (
  message_id TEXT NOT NULL REFERENCES chat_messages ON DELETE CASCADE,
  transcript_id TEXT NOT NULL REFERENCES transcripts ON DELETE CASCADE,
  PRIMARY KEY (message_id, transcript_id)
) STRICT;
CREATE INDEX chat_citations_by_transcript ON chat_citations (transcript_id);

CREATE TRIGGER answer_names_what_it_quotes AFTER INSERT ON chat_messages WHEN json_valid(new.citations_json)
BEGIN
  INSERT INTO chat_citations
  SELECT new.id, transcripts.id FROM json_tree(new.citations_json) JOIN transcripts ON transcripts.id = atom
  WHERE key = 'transcriptId'
  ON CONFLICT DO NOTHING;
END;

-- Not on chat_citations: a repair that deletes what points nowhere keeps the answers about a recording that was lost.
CREATE TRIGGER answer_goes_with_what_it_quotes BEFORE DELETE ON transcripts
BEGIN
  DELETE FROM chat_messages WHERE id IN (SELECT message_id FROM chat_citations WHERE transcript_id = old.id);
END;

-- Of the earlier answers.
INSERT INTO chat_citations
SELECT DISTINCT message.id, transcripts.id
FROM chat_messages AS message, json_tree(iif(json_valid(citations_json), citations_json, '[]')) AS json
JOIN transcripts ON transcripts.id = json.atom
WHERE json.key = 'transcriptId';

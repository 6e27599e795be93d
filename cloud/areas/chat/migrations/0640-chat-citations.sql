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

CREATE TRIGGER answer_goes_with_what_it_quotes AFTER DELETE ON chat_citations
BEGIN
  DELETE FROM chat_messages WHERE id = old.message_id;
END;

-- The earlier answers, without those that quote a recording which has gone.
DELETE FROM chat_messages
WHERE EXISTS (
  SELECT 1 FROM json_tree(iif(json_valid(citations_json), citations_json, '[]'))
  WHERE key = 'transcriptId' AND atom <> '' AND atom NOT IN (SELECT id FROM transcripts)
);
INSERT INTO chat_citations
SELECT DISTINCT message.id, transcripts.id
FROM chat_messages AS message, json_tree(iif(json_valid(citations_json), citations_json, '[]')) AS json
JOIN transcripts ON transcripts.id = json.atom
WHERE json.key = 'transcriptId';

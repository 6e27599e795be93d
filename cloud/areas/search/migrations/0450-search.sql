-- What is said in recordings, for the search. The index keeps no text of its own, so that words are stored once.
CREATE VIRTUAL TABLE search_index USING fts5 (
  title, summary, people, words, content = '', contentless_delete = 1, tokenize = 'unicode61 remove_diacritics 2'
);

-- The rows of the index by their id. A recording that has changed is read again before the next search.
CREATE TABLE search_documents (
  id INTEGER PRIMARY KEY,
  session_id TEXT NOT NULL UNIQUE REFERENCES work_sessions ON DELETE CASCADE,
  is_stale INTEGER NOT NULL DEFAULT 1
) STRICT;
CREATE INDEX search_documents_stale ON search_documents (id) WHERE is_stale;

CREATE TRIGGER search_document_deleted AFTER DELETE ON search_documents
BEGIN
  DELETE FROM search_index WHERE rowid = old.id;
END;

INSERT INTO search_documents (session_id) SELECT session_id FROM transcripts;
CREATE TRIGGER transcript_made_for_search AFTER INSERT ON transcripts
BEGIN
  INSERT INTO search_documents (session_id) SELECT new.session_id
  WHERE NOT EXISTS (SELECT 1 FROM search_documents WHERE session_id = new.session_id);
  UPDATE search_documents SET is_stale = 1 WHERE session_id = new.session_id;
END;
CREATE TRIGGER session_changed_for_search AFTER UPDATE OF name ON work_sessions
BEGIN
  UPDATE search_documents SET is_stale = 1 WHERE session_id = new.id;
END;
CREATE TRIGGER transcript_changed_for_search AFTER UPDATE ON transcripts
BEGIN
  UPDATE search_documents SET is_stale = 1 WHERE session_id = new.session_id;
END;
CREATE TRIGGER words_made_for_search AFTER INSERT ON transcript_contents
BEGIN
  UPDATE search_documents SET is_stale = 1 WHERE session_id = (SELECT session_id FROM transcripts WHERE id = new.transcript_id);
END;
CREATE TRIGGER words_changed_for_search AFTER UPDATE OF segments_json ON transcript_contents
BEGIN
  UPDATE search_documents SET is_stale = 1 WHERE session_id = (SELECT session_id FROM transcripts WHERE id = new.transcript_id);
END;
CREATE TRIGGER trim_made_for_search AFTER INSERT ON transcript_trims
BEGIN
  UPDATE search_documents SET is_stale = 1 WHERE session_id = (SELECT session_id FROM transcripts WHERE id = new.transcript_id);
END;
CREATE TRIGGER trim_changed_for_search AFTER UPDATE ON transcript_trims
BEGIN
  UPDATE search_documents SET is_stale = 1 WHERE session_id = (SELECT session_id FROM transcripts WHERE id = new.transcript_id);
END;
CREATE TRIGGER trim_undone_for_search AFTER DELETE ON transcript_trims
BEGIN
  UPDATE search_documents SET is_stale = 1 WHERE session_id = (SELECT session_id FROM transcripts WHERE id = old.transcript_id);
END;

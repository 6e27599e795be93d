-- Suggestions are worked out from the library whenever it has changed. Only the answers are kept: what was turned down
-- never returns.
DROP TABLE filing_suggestions;
CREATE TABLE suggestion_decisions (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  kind TEXT NOT NULL,
  key TEXT NOT NULL,
  decision TEXT NOT NULL CHECK (decision IN ('accepted', 'rejected')),
  PRIMARY KEY (user_id, kind, key)
) STRICT;

CREATE TRIGGER decision_insert_in_list AFTER INSERT ON suggestion_decisions
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER decision_delete_in_list AFTER DELETE ON suggestion_decisions
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER speaker_suggestion_insert_in_list AFTER INSERT ON speaker_suggestions
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER speaker_suggestion_update_in_list AFTER UPDATE ON speaker_suggestions
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER speaker_suggestion_delete_in_list AFTER DELETE ON speaker_suggestions
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

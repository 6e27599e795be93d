ALTER TABLE collection_members ADD COLUMN added_by TEXT NOT NULL DEFAULT 'hand';

CREATE TABLE collection_rules (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  kind TEXT NOT NULL CHECK (kind IN ('calendar_series', 'title_contains')),
  value TEXT NOT NULL,
  collection_id TEXT NOT NULL REFERENCES collections ON DELETE CASCADE,
  PRIMARY KEY (user_id, kind, value)
) STRICT;
CREATE INDEX collection_rules_by_collection ON collection_rules (collection_id);

CREATE TRIGGER rule_insert_in_list AFTER INSERT ON collection_rules
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER rule_update_in_list AFTER UPDATE ON collection_rules
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER rule_delete_in_list AFTER DELETE ON collection_rules
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

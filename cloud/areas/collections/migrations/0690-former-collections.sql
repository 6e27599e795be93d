-- The collections that a person took a recording out of. No rule files it there again.
CREATE TABLE former_collections (
  session_id TEXT NOT NULL REFERENCES work_sessions ON DELETE CASCADE,
  collection_id TEXT NOT NULL REFERENCES collections ON DELETE CASCADE,
  PRIMARY KEY (session_id, collection_id)
) STRICT;
CREATE INDEX former_collections_by_collection ON former_collections (collection_id);

-- Files that no row needs any more. Triggers write here, so that a delete which cascades leaves no sound behind.
CREATE TABLE storage_garbage (
  object_key TEXT,
  upload_id TEXT
) STRICT;

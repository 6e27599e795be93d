ALTER TABLE media ADD COLUMN storage_path TEXT;
ALTER TABLE media ADD COLUMN content_type TEXT;
ALTER TABLE media ADD COLUMN size_bytes INTEGER;
ALTER TABLE media ADD COLUMN upload_id TEXT;
ALTER TABLE media ADD COLUMN idempotency_key TEXT;
ALTER TABLE media ADD COLUMN error_text TEXT;
CREATE INDEX media_by_idempotency_key ON media (idempotency_key) WHERE idempotency_key IS NOT NULL;
CREATE INDEX media_by_storage_path ON media (storage_path) WHERE storage_path IS NOT NULL;

CREATE TRIGGER media_leaves_files AFTER DELETE ON media WHEN old.storage_path IS NOT NULL
BEGIN
  INSERT INTO storage_garbage (object_key, upload_id) VALUES (old.storage_path, old.upload_id);
END;

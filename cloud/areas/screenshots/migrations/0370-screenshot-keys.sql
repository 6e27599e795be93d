ALTER TABLE screenshots ADD COLUMN idempotency_key TEXT;
CREATE UNIQUE INDEX screenshots_by_key ON screenshots (session_id, idempotency_key) WHERE idempotency_key IS NOT NULL;

-- What failed so far may be a transcription. Without the key it stays in the library.
UPDATE media SET idempotency_key = NULL WHERE status = 'failed' AND idempotency_key GLOB 'desktop-file:*';

-- When the status was last set. Null for a media that has had one status only, or its last one before this column.
ALTER TABLE media ADD COLUMN status_at TEXT;

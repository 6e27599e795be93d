-- Set while the cloud has the words alone: when its copy was last changed.
ALTER TABLE local_recordings ADD COLUMN words_at TEXT;

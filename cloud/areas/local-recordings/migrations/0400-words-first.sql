-- When its computer last wrote the copy. One that was changed in the cloud since is left as it is.
ALTER TABLE local_recordings ADD COLUMN words_at TEXT;

-- Made of what had arrived of a recording. Its computer may still have all of it, and save that as well.
ALTER TABLE work_sessions ADD COLUMN is_partial INTEGER NOT NULL DEFAULT 0;

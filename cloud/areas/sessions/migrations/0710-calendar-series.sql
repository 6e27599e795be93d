-- Of a meeting that a computer has transcribed. Of one that was heard live, its stream knows it.
ALTER TABLE work_sessions ADD COLUMN calendar_series_id TEXT;

-- The collection that this one was merged into.
ALTER TABLE collections ADD COLUMN merged_into TEXT;

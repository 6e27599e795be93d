-- A chat about everything, or about a collection, has no sources of its own.
ALTER TABLE chat_sessions ADD COLUMN is_about_everything INTEGER NOT NULL DEFAULT 0;
ALTER TABLE chat_sessions ADD COLUMN collection_id TEXT REFERENCES collections ON DELETE CASCADE;
-- What the person saved of its answers, as Markdown.
ALTER TABLE chat_sessions ADD COLUMN notes TEXT;

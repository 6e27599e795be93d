-- What a language model wrote about a transcript, beside its summary and its action items.
ALTER TABLE transcript_contents ADD COLUMN sentiment_markdown TEXT;
ALTER TABLE transcript_contents ADD COLUMN topic_tags_json TEXT NOT NULL DEFAULT '[]';
ALTER TABLE transcript_contents ADD COLUMN chapters_json TEXT NOT NULL DEFAULT '[]';

-- What the language model has read and written for a recording, in tokens.
ALTER TABLE transcript_contents ADD COLUMN llm_model TEXT;
ALTER TABLE transcript_contents ADD COLUMN llm_input_tokens INTEGER NOT NULL DEFAULT 0;
ALTER TABLE transcript_contents ADD COLUMN llm_output_tokens INTEGER NOT NULL DEFAULT 0;

export const prompts = `
  CREATE TABLE prompts (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    display_name TEXT NOT NULL,
    description TEXT,
    category TEXT,
    tags_json TEXT NOT NULL DEFAULT '[]',
    role TEXT,
    context TEXT,
    task TEXT NOT NULL,
    output_format TEXT,
    constraints TEXT,
    template_raw TEXT NOT NULL,
    is_favorite INTEGER NOT NULL DEFAULT 0,
    is_system INTEGER NOT NULL DEFAULT 0,
    usage_count INTEGER NOT NULL DEFAULT 0,
    last_used_at TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    UNIQUE (user_id, name)
  ) STRICT;
`

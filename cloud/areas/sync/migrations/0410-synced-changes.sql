CREATE TABLE folders (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  name TEXT NOT NULL,
  color TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX folders_by_user ON folders (user_id);

ALTER TABLE chat_sessions ADD COLUMN sync_scope TEXT NOT NULL DEFAULT 'text';

-- When each of these rows was last written, in ms since the epoch. What has no row any more was deleted.
CREATE TABLE synced_changes (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  entity TEXT NOT NULL,
  id TEXT NOT NULL,
  changed_at INTEGER NOT NULL,
  PRIMARY KEY (entity, id)
) STRICT;
CREATE INDEX synced_changes_by_time ON synced_changes (user_id, entity, changed_at);

INSERT INTO synced_changes SELECT user_id, 'prompt', prompts.id, 1 FROM prompts;
CREATE TRIGGER prompt_insert AFTER INSERT ON prompts
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'prompt', new.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = new.user_id
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;
CREATE TRIGGER prompt_update AFTER UPDATE ON prompts
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'prompt', new.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = new.user_id
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;
CREATE TRIGGER prompt_delete AFTER DELETE ON prompts
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'prompt', old.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = old.user_id
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;

INSERT INTO synced_changes SELECT user_id, 'ai_chat_session', chat_sessions.id, 1 FROM chat_sessions;
CREATE TRIGGER ai_chat_session_insert AFTER INSERT ON chat_sessions
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'ai_chat_session', new.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = new.user_id
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;
CREATE TRIGGER ai_chat_session_update AFTER UPDATE ON chat_sessions
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'ai_chat_session', new.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = new.user_id
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;
CREATE TRIGGER ai_chat_session_delete AFTER DELETE ON chat_sessions
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'ai_chat_session', old.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = old.user_id
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;

CREATE TRIGGER folder_insert AFTER INSERT ON folders
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'folder', new.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = new.user_id
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;
CREATE TRIGGER folder_update AFTER UPDATE ON folders
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'folder', new.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = new.user_id
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;
CREATE TRIGGER folder_delete AFTER DELETE ON folders
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'folder', old.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = old.user_id
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;

INSERT INTO synced_changes SELECT user_id, 'ai_chat_message', chat_messages.id, 1 FROM chat_messages JOIN chat_sessions ON chat_sessions.id = chat_session_id;
CREATE TRIGGER ai_chat_message_insert AFTER INSERT ON chat_messages
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'ai_chat_message', new.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = (SELECT user_id FROM chat_sessions WHERE id = new.chat_session_id)
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;
CREATE TRIGGER ai_chat_message_update AFTER UPDATE ON chat_messages
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'ai_chat_message', new.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = (SELECT user_id FROM chat_sessions WHERE id = new.chat_session_id)
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;
CREATE TRIGGER ai_chat_message_delete AFTER DELETE ON chat_messages
BEGIN
  INSERT INTO synced_changes
  SELECT id, 'ai_chat_message', old.id, CAST(unixepoch('subsec') * 1000 AS INTEGER) FROM users WHERE id = (SELECT user_id FROM chat_sessions WHERE id = old.chat_session_id)
  ON CONFLICT (entity, id) DO UPDATE SET changed_at = excluded.changed_at;
END;

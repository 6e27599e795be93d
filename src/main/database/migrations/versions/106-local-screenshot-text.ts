/*
 * Creates a table for the text read from screenshots, one row per user and `shot_key`, with status
 * and attempts beside the result. The image can be given by path or by a URL with an expiry time,
 * and both may be null. The index finds a user's screenshots in a given status.
 */
import type { Migration } from '../migration'

export default {
  version: 106,
  name: 'local_screenshot_text',
  sql: `
    CREATE TABLE IF NOT EXISTS local_screenshot_text (
      user_id TEXT NOT NULL,
      shot_key TEXT NOT NULL,
      source TEXT NOT NULL,
      screenshot_id TEXT NOT NULL,
      session_id TEXT,
      transcript_id TEXT,
      timestamp_ms INTEGER NOT NULL DEFAULT 0,
      image_path TEXT,
      image_sig TEXT,
      image_url TEXT,
      url_expires_at INTEGER,
      status TEXT NOT NULL,
      attempts INTEGER NOT NULL DEFAULT 0,
      error TEXT,
      text TEXT,
      language TEXT,
      engine TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      PRIMARY KEY (user_id, shot_key)
    );
    CREATE INDEX IF NOT EXISTS idx_local_screenshot_text_status ON local_screenshot_text (user_id, status);
  `,
} satisfies Migration

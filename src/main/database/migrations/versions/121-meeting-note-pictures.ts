/*
 * Stores pictures of meeting notes in the database itself. The reference has no ON DELETE action,
 * so where foreign keys are enforced, a meeting's pictures must be deleted before the meeting.
 */
import type { Migration } from '../migration'

export default {
  version: 121,
  name: 'meeting_note_pictures',
  sql: `
    CREATE TABLE IF NOT EXISTS meeting_note_pictures (
      id TEXT PRIMARY KEY NOT NULL,
      meeting_session_id TEXT NOT NULL REFERENCES meeting_sessions (id),
      type TEXT NOT NULL,
      data BLOB NOT NULL,
      created_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_meeting_note_pictures_meeting ON meeting_note_pictures (meeting_session_id);
  `,
} satisfies Migration

import type { Migration } from '../migration'

/** Notes do not cascade: deleting a meeting that still has notes is refused. */
export default {
  version: 4,
  name: 'meeting_sessions_and_notes',
  sql: `
    CREATE TABLE IF NOT EXISTS meeting_sessions (
      id TEXT PRIMARY KEY NOT NULL,
      recording_session_id TEXT,
      calendar_event_id TEXT,
      title TEXT NOT NULL,
      attendees TEXT,
      meeting_url TEXT,
      meeting_platform TEXT,
      status TEXT NOT NULL,
      detection_method TEXT NOT NULL,
      started_at INTEGER NOT NULL,
      ended_at INTEGER,
      duration_sec INTEGER,
      transcript_id TEXT,
      server_session_id TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      processing_scope TEXT,
      cloud_ai_for_meeting INTEGER NOT NULL DEFAULT 0
    );
    CREATE INDEX IF NOT EXISTS idx_meeting_sessions_recording ON meeting_sessions (recording_session_id);
    CREATE INDEX IF NOT EXISTS idx_meeting_sessions_transcript ON meeting_sessions (transcript_id);
    CREATE INDEX IF NOT EXISTS idx_meeting_sessions_started ON meeting_sessions (started_at);

    CREATE TABLE IF NOT EXISTS meeting_notes (
      id TEXT PRIMARY KEY NOT NULL,
      meeting_session_id TEXT NOT NULL UNIQUE REFERENCES meeting_sessions (id),
      raw_content TEXT NOT NULL DEFAULT '',
      enhanced_content TEXT,
      sections_json TEXT,
      version INTEGER NOT NULL DEFAULT 1,
      notes_kind TEXT NOT NULL DEFAULT 'meeting',
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      template_id TEXT
    );
  `,
} satisfies Migration

import type { Migration } from '../migration'

/** Keyed by transcript and user: two accounts that share a cloud transcript each keep their own row. */
export default {
  version: 28,
  name: 'local_audio_and_overlays',
  sql: `
    CREATE TABLE IF NOT EXISTS local_audio_paths (
      server_transcript_id TEXT NOT NULL,
      local_audio_path TEXT NOT NULL,
      user_id TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      PRIMARY KEY (server_transcript_id, user_id)
    );
    CREATE INDEX IF NOT EXISTS idx_local_audio_paths_user ON local_audio_paths (user_id);

    CREATE TABLE IF NOT EXISTS local_translation_overlays (
      server_transcript_id TEXT NOT NULL,
      translated_segments TEXT NOT NULL,
      translated_text TEXT,
      original_text TEXT,
      translated_to TEXT,
      user_id TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      PRIMARY KEY (server_transcript_id, user_id)
    );
  `,
} satisfies Migration

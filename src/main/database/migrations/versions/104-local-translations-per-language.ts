/*
 * Creates a table with one translation per recording and language, and copies the existing
 * overlays into it. Language tags are unified on the way: ' pt_BR ' becomes 'pt-br'. If two
 * overlays then share a key, OR IGNORE keeps the first inserted. Overlays without a language are
 * left out.
 */
import type { Migration } from '../migration'

export default {
  version: 104,
  name: 'local_translations_per_language',
  sql: `
    CREATE TABLE IF NOT EXISTS local_translations (
      user_id TEXT NOT NULL,
      recording_id TEXT NOT NULL,
      language TEXT NOT NULL,
      translated_text TEXT NOT NULL DEFAULT '',
      translated_segments TEXT,
      model TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      UNIQUE (user_id, recording_id, language)
    );

    INSERT OR IGNORE INTO local_translations
      (user_id, recording_id, language, translated_text, translated_segments, model, created_at, updated_at)
    SELECT user_id, server_transcript_id, lower(replace(trim(translated_to), '_', '-')),
      coalesce(translated_text, ''), translated_segments, 'legacy', created_at, updated_at
    FROM local_translation_overlays WHERE trim(translated_to) <> '';
  `,
} satisfies Migration

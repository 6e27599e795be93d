/*
 * Adds an owner to cached transcripts, null for existing rows. The index names the new column, so
 * the column must come first.
 */
import type { Migration } from '../migration'

export default {
  version: 61,
  name: 'cached_transcripts_user_id_scoping',
  addColumns: [{ table: 'cached_transcripts', column: 'user_id', definition: 'TEXT' }],
  sql: 'CREATE INDEX IF NOT EXISTS idx_cached_transcripts_user ON cached_transcripts (user_id, created_at);',
} satisfies Migration

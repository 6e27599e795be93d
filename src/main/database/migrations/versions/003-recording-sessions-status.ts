/*
 * Adds five columns to the `recording_sessions` table of v1 and indexes one of them.
 */
import type { Migration } from '../migration'

/**
 * SQLite refuses a new NOT NULL column without a default. Rows that already exist therefore read
 * as 'stopped' and 'screen', and hold null in the other three.
 */
export default {
  version: 3,
  name: 'recording_sessions_status',
  addColumns: [
    { table: 'recording_sessions', column: 'status', definition: "TEXT NOT NULL DEFAULT 'stopped'" },
    { table: 'recording_sessions', column: 'recording_type', definition: "TEXT NOT NULL DEFAULT 'screen'" },
    { table: 'recording_sessions', column: 'friendly_name', definition: 'TEXT' },
    { table: 'recording_sessions', column: 'file_size_bytes', definition: 'INTEGER' },
    { table: 'recording_sessions', column: 'temp_dir', definition: 'TEXT' },
  ],
  sql: 'CREATE INDEX IF NOT EXISTS idx_recording_sessions_status ON recording_sessions (status);',
} satisfies Migration

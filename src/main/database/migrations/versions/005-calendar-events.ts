/*
 * Creates the table of calendar events cached from their providers, indexed by start time.
 */
import type { Migration } from '../migration'

/**
 * Only `id` is unique, so rows with the same `provider` and `external_id` but different ids are
 * both accepted.
 */
export default {
  version: 5,
  name: 'calendar_events',
  sql: `
    CREATE TABLE IF NOT EXISTS calendar_events (
      id TEXT PRIMARY KEY NOT NULL,
      provider TEXT NOT NULL,
      external_id TEXT NOT NULL,
      title TEXT NOT NULL,
      description TEXT,
      start_time INTEGER NOT NULL,
      end_time INTEGER NOT NULL,
      attendees TEXT,
      meeting_url TEXT,
      organizer TEXT,
      cached_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_calendar_events_start ON calendar_events (start_time);
  `,
} satisfies Migration

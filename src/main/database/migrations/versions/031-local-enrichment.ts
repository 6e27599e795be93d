/*
 * Creates two tables for results generated on a staged transcript: its summaries, topics and
 * action items in one, its chapters in the other.
 */
import type { Migration } from '../migration'

/**
 * Each table holds one row per `staging_id`, so a new result must replace the old. The integer
 * `id` is an alias of the rowid, which VACUUM therefore does not renumber.
 */
export default {
  version: 31,
  name: 'local_enrichment',
  sql: `
    CREATE TABLE IF NOT EXISTS local_transcript_enrichment (
      id INTEGER PRIMARY KEY,
      staging_id TEXT NOT NULL UNIQUE,
      one_liner_summary TEXT,
      suggested_transcript_name TEXT,
      summary_markdown TEXT,
      topics_markdown TEXT,
      sentiment_markdown TEXT,
      action_items_markdown TEXT,
      topic_tags TEXT,
      topic_labels TEXT,
      parsed_action_items TEXT,
      generated_at INTEGER NOT NULL,
      model_id TEXT,
      synced_to_cloud_at INTEGER
    );

    CREATE TABLE IF NOT EXISTS local_transcript_chapters (
      staging_id TEXT PRIMARY KEY NOT NULL,
      chapters_json TEXT NOT NULL,
      generated_at INTEGER NOT NULL,
      model_id TEXT,
      dropped_tokens INTEGER
    );
  `,
} satisfies Migration

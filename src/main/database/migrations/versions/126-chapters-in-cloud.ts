import type { Migration } from '../migration'

/** Chapters that were written here after the recording's text had gone to the account follow it, like a later summary. */
export default {
  version: 126,
  name: 'chapters_in_cloud',
  addColumns: [{ table: 'local_transcript_chapters', column: 'synced_to_cloud_at', definition: 'INTEGER' }],
} satisfies Migration

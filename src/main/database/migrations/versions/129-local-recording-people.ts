import type { Migration } from '../migration'

/** Names, one a line. Each transcript is read once more for them. */
export default {
  version: 129,
  name: 'local_recording_people',
  addColumns: [
    { table: 'local_recording_titles', column: 'speakers', definition: 'TEXT' },
    { table: 'local_recording_titles', column: 'attendees', definition: 'TEXT' },
  ],
  sql: "UPDATE local_recording_titles SET file_version = '' WHERE speakers IS NULL;",
} satisfies Migration

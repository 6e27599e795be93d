import type { Migration } from '../migration'

/** Names, one a line. Null until the transcript has been read for them. */
export default {
  version: 129,
  name: 'local_recording_people',
  addColumns: [
    { table: 'local_recording_titles', column: 'speakers', definition: 'TEXT' },
    { table: 'local_recording_titles', column: 'attendees', definition: 'TEXT' },
  ],
} satisfies Migration

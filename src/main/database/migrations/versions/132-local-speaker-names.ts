import type { Migration } from '../migration'

/** The names by label, as in the transcript. Null until that has been read for them. */
export default {
  version: 132,
  name: 'local_speaker_names',
  addColumns: [{ table: 'local_recording_titles', column: 'speaker_names', definition: 'TEXT' }],
} satisfies Migration

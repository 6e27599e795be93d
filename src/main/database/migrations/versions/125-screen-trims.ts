import type { Migration } from '../migration'

/** How much was cut off a screen recording, to find the place of a meeting's video in its meeting. */
export default {
  version: 125,
  name: 'screen_trims',
  addColumns: [
    { table: 'recording_sessions', column: 'cut_start_sec', definition: 'REAL' },
    { table: 'recording_sessions', column: 'cut_end_sec', definition: 'REAL' },
  ],
} satisfies Migration

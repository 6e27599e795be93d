import type { Migration } from '../migration'

/** What the person chose as a screen recording started: a page's own storage may lose it in a crash. */
export default {
  version: 124,
  name: 'screen_start_choices',
  addColumns: [
    { table: 'recording_sessions', column: 'start_engine', definition: 'TEXT' },
    { table: 'recording_sessions', column: 'start_language', definition: 'TEXT' },
  ],
} satisfies Migration

import type { Migration } from '../migration'

/** When the picture of a screen recording began, for a film that is made after a crash. */
export default {
  version: 123,
  name: 'screen_picture_lag',
  addColumns: [{ table: 'recording_sessions', column: 'video_lag_sec', definition: 'REAL' }],
} satisfies Migration

import type { Migration } from '../migration'

/** How the two files of a screen recording lie to each other in time, for a film that is made after a crash. */
export default {
  version: 120,
  name: 'screen_recording_lags',
  addColumns: [
    { table: 'recording_sessions', column: 'video_delay_sec', definition: 'REAL' },
    { table: 'recording_sessions', column: 'audio_lead_sec', definition: 'REAL' },
  ],
} satisfies Migration

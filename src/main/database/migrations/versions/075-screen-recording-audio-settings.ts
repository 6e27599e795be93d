/*
 * Seeds the sound settings of screen recordings. Switches are the word 'true' and levels are
 * strings such as '-20', so both need parsing.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 75,
  name: 'screen_recording_audio_settings',
  sql: seedSettings({
    screen_recording_audio_normalize: 'true',
    screen_recording_auto_balance: 'true',
    screen_recording_system_mic_balance: '0',
    screen_recording_system_gain_db: '0',
    system_loudness_target_db: '-20',
    system_loudness_max_gain_db: '12',
  }),
} satisfies Migration

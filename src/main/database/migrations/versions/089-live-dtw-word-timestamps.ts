/*
 * Seeds `live_dtw_word_timestamps` as off, with the word 'false' as text.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 89,
  name: 'live_dtw_word_timestamps',
  sql: seedSettings({ live_dtw_word_timestamps: 'false' }),
} satisfies Migration

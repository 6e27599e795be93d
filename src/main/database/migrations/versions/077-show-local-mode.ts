/*
 * Seeds `show_local_mode` as on, with the word 'true' as text.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 77,
  name: 'show_local_mode',
  sql: seedSettings({ show_local_mode: 'true' }),
} satisfies Migration

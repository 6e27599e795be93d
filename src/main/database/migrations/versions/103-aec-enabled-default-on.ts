/*
 * Seeds `aec_enabled` as on, with the word 'true' as text.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 103,
  name: 'aec_enabled_default_on',
  sql: seedSettings({ aec_enabled: 'true' }),
} satisfies Migration

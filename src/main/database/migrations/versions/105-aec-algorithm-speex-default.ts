/*
 * Seeds `aec_algorithm` with 'speex-mdf', a value that version 116 replaces.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 105,
  name: 'aec_algorithm_speex_default',
  sql: seedSettings({ aec_algorithm: 'speex-mdf' }),
} satisfies Migration

/*
 * Seeds `aec_algorithm` as 'nlms-dtd' unless a value is already stored.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 22,
  name: 'aec_algorithm',
  sql: seedSettings({ aec_algorithm: 'nlms-dtd' }),
} satisfies Migration

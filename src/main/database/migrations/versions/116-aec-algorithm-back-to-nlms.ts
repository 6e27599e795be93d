/*
 * Moves `aec_algorithm` from 'speex-mdf', the seed of version 105, to 'nlms-dtd'; other values
 * stay untouched.
 */
import { type Migration, NOW_MS } from '../migration'

export default {
  version: 116,
  name: 'aec_algorithm_back_to_nlms',
  sql: `
    UPDATE desktop_settings SET value = 'nlms-dtd', updated_at = ${NOW_MS}
    WHERE key = 'aec_algorithm' AND value = 'speex-mdf';
  `,
} satisfies Migration

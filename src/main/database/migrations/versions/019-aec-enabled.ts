/*
 * Seeds `aec_enabled` as 'true'; a stored 'false' stays as it is.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 19,
  name: 'aec_enabled',
  sql: seedSettings({ aec_enabled: 'true' }),
} satisfies Migration

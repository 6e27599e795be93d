/*
 * Seeds `auto_enrich_cloud_fallback` as off, with the word 'false' as text.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 36,
  name: 'auto_enrich_cloud_fallback_setting',
  sql: seedSettings({ auto_enrich_cloud_fallback: 'false' }),
} satisfies Migration

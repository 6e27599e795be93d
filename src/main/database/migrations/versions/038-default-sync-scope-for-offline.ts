/*
 * Seeds `default_sync_scope_for_offline` with the scope 'synced', stored as text.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 38,
  name: 'default_sync_scope_for_offline',
  sql: seedSettings({ default_sync_scope_for_offline: 'synced' }),
} satisfies Migration

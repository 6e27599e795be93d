import type { Migration } from '../migration'

/** Only keeps its number: `offline_pending_sync` admits the surface `meeting-live` from its creation. */
export default {
  version: 76,
  name: 'widen_check',
} satisfies Migration

import type { Migration } from '../migration'

/** Only keeps its number: the table admits the state `enriching` from its creation. */
export default {
  version: 49,
  name: 'offline_pending_sync_enriching',
} satisfies Migration

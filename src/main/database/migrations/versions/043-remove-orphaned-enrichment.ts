import type { Migration } from '../migration'

/** Only keeps its number: deleting a recording takes its enrichment along, so no database holds such orphans. */
export default {
  version: 43,
  name: 'remove_orphaned_enrichment',
} satisfies Migration

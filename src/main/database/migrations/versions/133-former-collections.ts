import type { Migration } from '../migration'

/** When the person took the recording out of the collection. Null while it is in it. */
export default {
  version: 133,
  name: 'former_collections',
  addColumns: [{ table: 'local_collection_members', column: 'removed_at', definition: 'INTEGER' }],
} satisfies Migration

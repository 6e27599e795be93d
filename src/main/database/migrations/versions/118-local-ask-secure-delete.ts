import type { Migration } from '../migration'

/** Without it the index only notes that a passage is gone, and keeps its words until some later merge. */
export default {
  version: 118,
  name: 'local_ask_secure_delete',
  sql: "INSERT INTO local_ask_fts (local_ask_fts, rank) VALUES ('secure-delete', 1);",
} satisfies Migration

import type { Migration } from '../migration'

/**
 * The passages for search and for questions have a file of their own (`local-ask/passage-store.ts`). They can be made
 * again at any time, and would only slow the checks and copies of what can't.
 */
export default {
  version: 127,
  name: 'passages_beside',
  sql: `
    DROP TABLE IF EXISTS local_ask_fts;
    DROP TABLE IF EXISTS local_ask_passages;
    DROP TABLE IF EXISTS local_ask_sources;
  `,
} satisfies Migration

/*
 * Adds the same four token figures to the queue of language model jobs and to the stored
 * enrichments, so the two tables must change together if a figure is added. The columns have no
 * default: a row without figures reads null, not 0.
 */
import type { Migration } from '../migration'

export default {
  version: 87,
  name: 'llm_context_usage',
  addColumns: [
    { table: 'offline_llm_queue', column: 'prompt_tokens', definition: 'INTEGER' },
    { table: 'offline_llm_queue', column: 'context_tokens', definition: 'INTEGER' },
    { table: 'offline_llm_queue', column: 'dropped_tokens', definition: 'INTEGER' },
    { table: 'offline_llm_queue', column: 'context_truncated', definition: 'INTEGER' },
    { table: 'local_transcript_enrichment', column: 'prompt_tokens', definition: 'INTEGER' },
    { table: 'local_transcript_enrichment', column: 'context_tokens', definition: 'INTEGER' },
    { table: 'local_transcript_enrichment', column: 'dropped_tokens', definition: 'INTEGER' },
    { table: 'local_transcript_enrichment', column: 'context_truncated', definition: 'INTEGER' },
  ],
} satisfies Migration

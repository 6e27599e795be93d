/*
 * Adds the backend and layer counts to language model jobs. All three are nullable, so earlier
 * jobs read null.
 */
import type { Migration } from '../migration'

export default {
  version: 98,
  name: 'llm_backend_columns',
  addColumns: [
    { table: 'offline_llm_queue', column: 'llm_backend', definition: 'TEXT' },
    { table: 'offline_llm_queue', column: 'gpu_layers', definition: 'INTEGER' },
    { table: 'offline_llm_queue', column: 'total_layers', definition: 'INTEGER' },
  ],
} satisfies Migration

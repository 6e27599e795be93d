import type { Migration } from '../migration'

/** A chat that the person has made private stays so, whatever is written in it later. */
export default {
  version: 122,
  name: 'chat_levels',
  addColumns: [{ table: 'cached_ai_chat_sessions', column: 'sync_scope', definition: 'TEXT' }],
} satisfies Migration

import type { Migration } from '../migration'

/** The `wordsCutAt` of the transcript that the AI notes were written from. Null while no trim had cut any off. */
export default {
  version: 134,
  name: 'trim_of_ai_notes',
  addColumns: [{ table: 'meeting_notes', column: 'words_cut_at', definition: 'TEXT' }],
} satisfies Migration

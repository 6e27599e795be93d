/*
 * Adds nullable JSON text to meeting notes; existing notes have none.
 */
import type { Migration } from '../migration'

export default {
  version: 94,
  name: 'meeting_notes_line_times',
  addColumns: [{ table: 'meeting_notes', column: 'line_times_json', definition: 'TEXT' }],
} satisfies Migration

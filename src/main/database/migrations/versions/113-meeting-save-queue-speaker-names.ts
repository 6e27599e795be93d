/*
 * Adds nullable JSON text for speaker names to queued meeting saves.
 */
import type { Migration } from '../migration'

export default {
  version: 113,
  name: 'meeting_save_queue_speaker_names',
  addColumns: [{ table: 'meeting_save_queue', column: 'speaker_names_json', definition: 'TEXT' }],
} satisfies Migration

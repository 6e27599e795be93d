import type { Migration } from '../migration'

/** The keys on People that a voice had before its owner was merged with somebody, the first one first. */
export default {
  version: 130,
  name: 'former_keys_of_voices',
  addColumns: [{ table: 'local_in_person_voices', column: 'former_keys', definition: "TEXT NOT NULL DEFAULT '[]'" }],
} satisfies Migration

import type { Migration } from '../migration'

/** By it a series records itself also while no calendar can be read. */
export default {
  version: 128,
  name: 'calendar_series',
  addColumns: [{ table: 'calendar_events', column: 'series_id', definition: 'TEXT' }],
} satisfies Migration

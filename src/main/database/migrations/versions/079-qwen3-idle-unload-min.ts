/*
 * Seeds `qwen3_idle_unload_min` with '10', a number kept as text.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 79,
  name: 'qwen3_idle_unload_min',
  sql: seedSettings({ qwen3_idle_unload_min: '10' }),
} satisfies Migration

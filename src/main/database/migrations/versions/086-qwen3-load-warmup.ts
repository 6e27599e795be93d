/*
 * Seeds `qwen3_load_warmup` as on, with the word 'true' as text.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 86,
  name: 'qwen3_load_warmup',
  sql: seedSettings({ qwen3_load_warmup: 'true' }),
} satisfies Migration

import { type Migration, NOW_MS } from '../migration'

/** Back to automatic wherever nobody chose on or off. */
export default {
  version: 78,
  name: 'qwen3_use_mmap_auto_repair',
  sql: `
    UPDATE desktop_settings SET value = 'true', updated_at = ${NOW_MS}
    WHERE key = 'qwen3_use_mmap_auto' AND value = 'false' AND NOT EXISTS (
      SELECT 1 FROM desktop_settings WHERE key = 'qwen3_use_mmap_manual' AND value IN ('true', 'false')
    );
  `,
} satisfies Migration

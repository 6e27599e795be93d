/*
 * Seeds two startup settings as the text 'false', because `value` is a TEXT column.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 10,
  name: 'desktop_settings_defaults',
  sql: seedSettings({ launch_on_startup: 'false', start_minimized: 'false' }),
} satisfies Migration

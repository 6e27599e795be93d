/*
 * Seeds the default language as 'auto' where none is stored yet.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 11,
  name: 'default_language',
  sql: seedSettings({ default_language: 'auto' }),
} satisfies Migration

/*
 * Seeds four settings for offline sign-in. Numbers are stored as text, so readers must convert
 * them.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 63,
  name: 'offline_auth_resilience_settings',
  sql: seedSettings({
    cached_auth_token: '',
    cached_auth_token_expiry: '0',
    last_online_at: '0',
    offline_auth_grace_days: '7',
  }),
} satisfies Migration

import type { Flag, NumberText } from './values'

/** Sign-in, consent, and copies of values of the account. */
export interface AccountSettings {
  /** Encrypted by the system, in Base64. */
  cached_auth_token: string
  cached_auth_token_expiry: NumberText
  last_online_at: NumberText
  offline_auth_grace_days: NumberText
  signin_nudge_stopped: Flag
  ai_data_sharing_consent: 'granted' | 'denied'
  ai_data_sharing_consent_at: NumberText
  ai_data_sharing_consent_version: NumberText
  /** The id of the user who decided. The decision counts for nobody else. */
  ai_data_sharing_consent_user: string
  /** The decision that was last reported, as `<user id>:<status>:<time>`. */
  ai_data_sharing_consent_reported: string
  summary_style: string
}

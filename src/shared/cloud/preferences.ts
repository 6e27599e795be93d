import type { SummaryStyle } from '../summary/styles'

export const APPEARANCE_MODES = ['system', 'light', 'dark'] as const
export const LIGHT_LOOKS = ['paper', 'cloud', 'ocean'] as const
export const DARK_LOOKS = ['graphite', 'midnight', 'amber2'] as const

interface AccountAppearance {
  mode: (typeof APPEARANCE_MODES)[number]
  light: (typeof LIGHT_LOOKS)[number]
  dark: (typeof DARK_LOOKS)[number]
}

/** `GET` and `PATCH /ai/preferences`. A field is absent until it was chosen; `appearance` is replaced whole. */
export interface AiPreferences {
  appearance?: AccountAppearance
  providerId?: string
  model?: string
}

export const SUMMARY_DETAILS = ['standard', 'detailed'] as const
export type SummaryDetail = (typeof SUMMARY_DETAILS)[number]

export const READY_EMAIL_CONTENTS = ['auto', 'full', 'summary_only', 'action_items_only', 'link', 'none'] as const
export type ReadyEmailContent = (typeof READY_EMAIL_CONTENTS)[number]

export const READY_EMAIL_ACTION_ITEMS = ['all', 'mine', 'none'] as const
type ReadyEmailActionItems = (typeof READY_EMAIL_ACTION_ITEMS)[number]

/** `GET /notifications/preferences`; a `PUT` sends the changed fields and returns all of them. */
export interface NotificationPreferences {
  summary_style: SummaryStyle
  summary_detail: SummaryDetail
  summary_bold_keywords: boolean
  email_notifications_enabled: boolean
  email_notifications: boolean
  email_ready_content: ReadyEmailContent
  /** Decided by the service. */
  email_ready_auto_available: boolean

  // A service from before `email_ready_content` has these in its place
  email_transcription_complete?: boolean
  email_ready_include_summary?: boolean
  email_ready_action_items?: ReadyEmailActionItems
  email_ready_include_fix_links?: boolean
}

/** `GET` and `PUT /preferences/ui-language`. Null follows the system. */
export interface UiLanguagePreference {
  uiLanguage: string | null
}

export type UserRole = 'user' | 'admin' | 'superuser'
export type VoicePurpose = 'notes' | 'captions'
/** Raise it when the text of the consent dialog changes: every older grant is then asked for again. */
export const AI_CONSENT_VERSION = 1

export type AiConsentDecision = 'granted' | 'denied'

export function isStaffRole(role: string | null | undefined): boolean {
  return role === 'admin' || role === 'superuser'
}

export interface UserProfile {
  id: string
  email: string
  full_name: string | null
  display_name: string | null
  avatar_url: string | null
  role: UserRole
  voicePurpose: VoicePurpose
  voicePurposeChosen: boolean
  ai_consent: AiConsentDecision | null
  /** Where the service knows them, they suggest the language of a recording. */
  preferred_language?: string | null
  usual_language?: string | null
  created_at: string
}

/** `GET` and `PATCH /profiles/me` */
export interface ProfileReply {
  profile: UserProfile
}

/** `PATCH /profiles/me`: only the fields that change. An empty name clears it. */
export interface ProfileChanges {
  full_name?: string
  display_name?: string
  voice_purpose?: VoicePurpose
}

export const AVATAR_TYPES = ['image/png', 'image/jpeg', 'image/webp'] as const
export const MAX_AVATAR_BYTES = 512 * 1024

/** `POST /profiles/me/avatar-upload-url` */
export interface AvatarUpload {
  fileName: string
  contentType: (typeof AVATAR_TYPES)[number]
  sizeBytes: number
}

/** The picture goes to `uploadUrl` with a PUT, and then shows once `PATCH /profiles/me/avatar` has sent the key. */
export interface AvatarUploadReply {
  uploadUrl: string
  key: string
}

/** `DELETE /account` */
export interface AccountDeletionReply {
  success: boolean
  /** For the log. */
  error?: string
}

/** `PUT /profiles/me/ai-consent`; the reply repeats it. */
export interface AiConsentReport {
  status: AiConsentDecision
}

/** `POST /profiles/me/attribution`: where a new account's application came from. The first report stands. */
export interface AttributionReport {
  channel: string
}

/** Finished recordings in the cloud, by the view of the library that lists them. */
interface LibraryCounts {
  all: number
  meetings: number
  uploadsAndLinks: number
  sharedWithMe: number
  suggestionsWaiting: number
  trash: number
}

/** `GET /user/stats?days=7` */
export interface UserStats {
  library: LibraryCounts
  /** What was recorded within the days asked for. */
  recent: { days: number; recordings: number; durationSeconds: number }
}

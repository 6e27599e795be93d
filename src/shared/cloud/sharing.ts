export interface SharingRecipient {
  id: string
  email: string
  /** `accepted` once the invitee has the recording. */
  status: string
  role: 'viewer'
  invitedAt: string
}

/** `GET /transcripts/:id/sharing` */
export interface SharingState {
  link_enabled: boolean
  /** Opening the link needs an account that was invited. */
  link_require_auth: boolean
  link_url: string | null
  recipients: SharingRecipient[]
}

/** `POST …/sharing/link` */
export interface LinkChange {
  enabled: boolean
  requireAuth: boolean
}

export interface LinkReply {
  success: boolean
  link_enabled: boolean
  link_url: string | null
}

export type InviteStatus = 'invited' | 'already_invited' | 'auto_accepted' | 'error'

/** `POST …/sharing/invite` */
export interface InviteReply {
  success: boolean
  results: { email: string; status: InviteStatus }[]
  recipients: SharingRecipient[]
  invalidEmails?: string[]
}

/** `GET /sharing/suggestions` */
export interface ShareSuggestion {
  email: string
  name?: string
  photoUrl?: string | null
  lastSharedAt?: string
}

type AnnouncementCategory = 'update' | 'feature' | 'maintenance' | 'incident'

/** `persistent` stays until it is dismissed, `once` dismisses itself after it was shown, `modal` is a dialog. */
type AnnouncementDisplayMode = 'persistent' | 'once' | 'modal'

export interface Announcement {
  id: string
  title: string
  /** Markdown. */
  content: string
  category: AnnouncementCategory
  display_mode: AnnouncementDisplayMode
  is_read: boolean
  created_at: string
}

/** `GET /announcements/active`, newest first. `POST /announcements/:id/read` marks one. */
export interface AnnouncementsReply {
  announcements: Announcement[]
}

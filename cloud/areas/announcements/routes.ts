import { randomUUID } from 'node:crypto'
import { userRouter } from '@cloud/areas/account/user-router'
import type { InstalledSpeech } from '@cloud/areas/speech/installed-speech'
import { notFound } from '@cloud/http/refusal'
import { getWords, pageWords } from '@cloud/pages/words'
import type { Store } from '@cloud/store/store'
import type { Announcement, AnnouncementsReply } from '@shared/cloud/announcements'

const BASIC_RECOGNIZER_ID = 'basic-recognizer'

/** Shown for as long as pocketsphinx does the service's transcriptions. */
const BASIC_RECOGNIZER: NewAnnouncement = {
  title: pageWords.messages.basicRecognizerTitle,
  content: pageWords.messages.basicRecognizerText,
  category: 'update',
  display_mode: 'persistent',
  ends_at: null,
}

export type NewAnnouncement = Pick<Announcement, 'title' | 'content' | 'category' | 'display_mode'> & {
  ends_at: string | null
}

export function announcementRoutes(speech: Pick<InstalledSpeech, 'usesPocketsphinx'>) {
  return userRouter()
    .get('/announcements/active', (c) => {
      const { store, user } = c.var
      const isBasic = speech.usesPocketsphinx()
      if (isBasic) insertAnnouncement(store, BASIC_RECOGNIZER, BASIC_RECOGNIZER_ID)
      const { t } = getWords(c)
      const translated = { title: t('basicRecognizerTitle'), content: t('basicRecognizerText') }
      const announcements = listActiveAnnouncements(store, user.id).flatMap((announcement) => {
        if (announcement.id !== BASIC_RECOGNIZER_ID) return announcement
        return isBasic ? { ...announcement, ...translated } : []
      })
      return c.json<AnnouncementsReply>({ announcements })
    })

    .post('/announcements/:id/read', (c) => {
      if (!markAnnouncementRead(c.var.store, c.var.user.id, c.req.param('id'))) throw notFound('Announcement')
      return c.json({ success: true })
    })
}

/** One whose id is taken stays as it is. */
export function insertAnnouncement(store: Store, announcement: NewAnnouncement, id: string = randomUUID()): string {
  store.run(
    `INSERT OR IGNORE INTO announcements (id, title, content, category, display_mode, created_at, ends_at)
     VALUES (:id, :title, :content, :category, :display_mode, now(), :ends_at)`,
    { id, ...announcement },
  )
  return id
}

function listActiveAnnouncements(store: Store, userId: string): Announcement[] {
  return store
    .all<Omit<Announcement, 'is_read'> & { is_read: number }>(
      `SELECT id, title, content, category, display_mode, created_at,
              EXISTS (SELECT 1 FROM announcement_reads WHERE user_id = ? AND announcement_id = id) AS is_read
       FROM announcements
       WHERE ends_at IS NULL OR ends_at > now()
       ORDER BY rowid DESC`,
      userId,
    )
    .map((row) => ({ ...row, is_read: row.is_read === 1 }))
}

/** False when there is no such announcement. */
function markAnnouncementRead(store: Store, userId: string, id: string): boolean {
  const sql = `INSERT OR REPLACE INTO announcement_reads (user_id, announcement_id)
               SELECT ?, id FROM announcements WHERE id = ?`
  return store.run(sql, userId, id) > 0
}

import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import type { Announcement } from '@shared/cloud/announcements'

export type NewAnnouncement = Pick<Announcement, 'title' | 'content' | 'category' | 'display_mode'> & {
  ends_at: string | null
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

export function listActiveAnnouncements(store: Store, userId: string): Announcement[] {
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
export function markAnnouncementRead(store: Store, userId: string, id: string): boolean {
  const sql = `INSERT OR REPLACE INTO announcement_reads (user_id, announcement_id)
               SELECT ?, id FROM announcements WHERE id = ?`
  return store.run(sql, userId, id) > 0
}

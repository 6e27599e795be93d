import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'

export function insertTicket(store: Store, userId: string, ticket: { subject: string; unreadReplies: number }): void {
  store.run(
    `INSERT INTO support_tickets (id, user_id, subject, user_unread_count, created_at)
     VALUES (:id, :userId, :subject, :unreadReplies, now())`,
    { ...ticket, id: randomUUID(), userId },
  )
}

export function countUnreadReplies(store: Store, userId: string): number {
  const sql = 'SELECT total(user_unread_count) AS count FROM support_tickets WHERE user_id = ?'
  return store.one<{ count: number }>(sql, userId).count
}

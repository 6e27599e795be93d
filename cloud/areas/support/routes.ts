import { randomUUID } from 'node:crypto'
import { userRouter } from '@cloud/areas/account/user-router'
import type { Store } from '@cloud/store/store'
import type { SupportUnreadReply } from '@shared/cloud/support'

export const supportRoutes = userRouter().get('/support/unread-count', (c) =>
  c.json<SupportUnreadReply>({ count: countUnreadReplies(c.var.store, c.var.user.id) }),
)

export function insertTicket(store: Store, userId: string, ticket: { subject: string; unreadReplies: number }): void {
  store.run(
    `INSERT INTO support_tickets (id, user_id, subject, user_unread_count, created_at)
     VALUES (:id, :userId, :subject, :unreadReplies, now())`,
    { ...ticket, id: randomUUID(), userId },
  )
}

function countUnreadReplies(store: Store, userId: string): number {
  const sql = 'SELECT total(user_unread_count) AS count FROM support_tickets WHERE user_id = ?'
  return store.one<{ count: number }>(sql, userId).count
}

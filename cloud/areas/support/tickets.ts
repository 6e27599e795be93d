/*
 * Stores support tickets, their messages and the files attached to them. The time of the last
 * message and the unread count are worked out from the messages on each read, while the status is
 * written again with each new message. A file's row starts without a message and is tied to one
 * when `insertMessage` gets its key. Lookups that take a user id check the owner in their SQL;
 * functions that take only a ticket id leave that to the caller.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import type { AttachmentMeta, SupportMessage, SupportTicket, TicketCategory, TicketStatus } from '@shared/cloud/support'

/**
 * Ends in an open WHERE clause, so that callers can add conditions with AND. The subqueries need
 * `support_tickets.id` in full, since a bare `id` would mean the message's own.
 */
const SELECT_TICKETS = `
  SELECT id, number AS ticket_number, status, category, subject, created_at,
         (SELECT max(sent_at) FROM support_messages WHERE ticket_id = support_tickets.id) AS last_message_at,
         (SELECT count(*) FROM support_messages
          WHERE ticket_id = support_tickets.id AND author IS NOT NULL AND read_at IS NULL) AS user_unread_count
  FROM support_tickets
  WHERE user_id = :userId`

interface TicketFilter {
  status?: string
  page?: number
  limit?: number
}

export function listTickets(store: Store, userId: string, filter: TicketFilter): SupportTicket[] {
  // A null status turns that filter off. Page 3 with a limit of 20 skips 40 rows, and the ticket
  // number settles the order when two last messages have the same time.
  const { status = null, page = 1, limit = 100 } = filter
  return store.all<SupportTicket>(
    `${SELECT_TICKETS} AND (:status IS NULL OR status = :status)
     ORDER BY last_message_at DESC, number DESC LIMIT :limit OFFSET :offset`,
    { userId, status, limit, offset: (page - 1) * limit },
  )
}

export function getTicket(store: Store, userId: string, id: string): SupportTicket | undefined {
  return store.get<SupportTicket>(`${SELECT_TICKETS} AND id = :id`, { userId, id })
}

export function countUnreadReplies(store: Store, userId: string): number {
  // The same conditions as for `user_unread_count`; change both together, or the total will no
  // longer be the sum of the tickets.
  const sql = `SELECT count(*) AS count FROM support_messages JOIN support_tickets ON support_tickets.id = ticket_id
               WHERE user_id = ? AND author IS NOT NULL AND read_at IS NULL`
  return store.one<{ count: number }>(sql, userId).count
}

/** Returns its id. Its first message is the person's own. */
export function insertTicket(
  store: Store,
  userId: string,
  { content, ...ticket }: { subject: string; category: TicketCategory; content: string },
): string {
  const id = randomUUID()
  // A ticket must not exist without its first message. `insertMessage` opens a transaction inside
  // this one, so the store has to allow nesting.
  store.transaction(() => {
    store.run(
      `INSERT INTO support_tickets (id, user_id, status, category, subject, created_at)
       VALUES (:id, :userId, 'open', :category, :subject, now())`,
      { ...ticket, id, userId },
    )
    insertMessage(store, id, { content })
  })
  return id
}

interface NewMessage {
  content: string
  /** Somebody of the support team. */
  author?: string
  /** Keys of files that were uploaded for this ticket. */
  attachments?: string[]
}

/** A question is open until the team has the last word. */
export function insertMessage(store: Store, ticketId: string, message: NewMessage): void {
  const { content, author = null, attachments = [] } = message
  const status: TicketStatus = author === null ? 'open' : 'answered'
  store.transaction(() => {
    const { id } = store.one<{ id: number }>(
      `INSERT INTO support_messages (ticket_id, author, content, sent_at) VALUES (?, ?, ?, now()) RETURNING id`,
      ticketId,
      author,
      content,
    )
    // The update goes by key alone. The caller must have checked that the file belongs to this
    // ticket and was not sent before.
    for (const key of attachments) {
      store.run('UPDATE support_attachments SET message_id = ? WHERE object_key = ?', id, key)
    }
    store.run('UPDATE support_tickets SET status = ? WHERE id = ?', status, ticketId)
  })
}

/** The oldest first. */
export function listMessages(store: Store, ticketId: string): SupportMessage[] {
  // One query gets the files of the whole ticket, and each message then picks its own by the
  // numeric id, before that becomes text. Files not sent yet have no message and are left out.
  const attachments = store.all<AttachmentMeta & { messageId: number }>(
    `SELECT message_id AS messageId, object_key AS key, filename, content_type AS contentType, size_bytes AS sizeBytes
     FROM support_attachments WHERE ticket_id = ? AND message_id IS NOT NULL ORDER BY rowid`,
    ticketId,
  )
  return store
    .all<Omit<SupportMessage, 'id' | 'attachments'> & { id: number }>(
      'SELECT id, author, content, sent_at FROM support_messages WHERE ticket_id = ? ORDER BY id',
      ticketId,
    )
    .map((message) => ({
      ...message,
      id: String(message.id),
      attachments: attachments.flatMap(({ messageId, ...file }) => (messageId === message.id ? file : [])),
    }))
}

export function markRepliesRead(store: Store, ticketId: string): void {
  // Messages already read keep their first time. The person's own are marked too, which changes no
  // count, as those look only at messages with an author.
  store.run('UPDATE support_messages SET read_at = now() WHERE ticket_id = ? AND read_at IS NULL', ticketId)
}

/** A file that is about to be uploaded. */
export function insertAttachment(store: Store, ticketId: string, file: AttachmentMeta): void {
  store.run(
    `INSERT INTO support_attachments (object_key, ticket_id, filename, content_type, size_bytes)
     VALUES (:key, :ticketId, :filename, :contentType, :sizeBytes)`,
    { ...file, ticketId },
  )
}

export function getAttachment(store: Store, userId: string, key: string) {
  // The owner is known only through the ticket, hence the join. SQLite gives the comparison as 0
  // or 1, not as a boolean.
  return store.get<AttachmentMeta & { ticketId: string; isSent: 0 | 1 }>(
    `SELECT object_key AS key, filename, content_type AS contentType, size_bytes AS sizeBytes, ticket_id AS ticketId,
            message_id IS NOT NULL AS isSent
     FROM support_attachments JOIN support_tickets ON support_tickets.id = ticket_id
     WHERE object_key = ? AND user_id = ?`,
    key,
    userId,
  )
}

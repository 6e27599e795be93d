/** The help articles and a person's questions to the support team. */

export const TICKET_CATEGORIES = ['bug', 'suggestion', 'question', 'announcement', 'other'] as const
export type TicketCategory = (typeof TICKET_CATEGORIES)[number]

export const TICKET_STATUSES = ['open', 'answered', 'solved'] as const
export type TicketStatus = (typeof TICKET_STATUSES)[number]

/** The largest body that the service takes in one request. */
export const LARGEST_ATTACHMENT_BYTES = 16 * 1024 * 1024
export const MOST_ATTACHMENTS = 20

export interface SupportTicket {
  id: string
  ticket_number: number
  /** A `TicketStatus`, or one that a newer service has added. The same goes for `category`. */
  status: string
  category: string
  subject: string
  /** Replies of the team that the person has not read. */
  user_unread_count: number
  created_at: string
  last_message_at: string | null
}

/** `GET /support/tickets`: the last answered first. */
export interface SupportTicketsReply {
  tickets: SupportTicket[]
  /** False for a service without a support team: what is written there is kept, and nobody replies. */
  isAnswered: boolean
}

export interface AttachmentMeta {
  /** Of the file in the object storage. */
  key: string
  filename: string
  contentType: string
  sizeBytes: number
}

export interface SupportMessage {
  id: string
  /** Somebody of the team. Null for the person's own message. */
  author: string | null
  /** Markdown. */
  content: string
  sent_at: string
  attachments: AttachmentMeta[]
}

/** `GET /support/tickets/:id`. */
export interface SupportConversation {
  ticket: SupportTicket
  messages: SupportMessage[]
}

/** `POST /support/attachments/upload-url`. */
export interface AttachmentUpload {
  uploadUrl: string
  key: string
}

/** `GET /support/unread-count`: replies of the support team that the person has not read. */
export interface SupportUnreadReply {
  count: number
}

export interface KBArticle {
  id: string
  slug: string
  title: string
  category: string
  /** Markdown. */
  content: string
}

/** `GET /support/knowledge-base`. */
export interface KBArticlesReply {
  articles: KBArticle[]
  total: number
}

/*
 * Carries the support page's traffic with the cloud: tickets, replies, attachments and help
 * articles. Reads go through `readJsonWithLimit` and writes through `sendJson`, with paths built
 * by `apiPath` and filters added by `withQuery`. Replies are passed on as their declared types
 * without a check at run time, except for the unread count.
 */
import { badReply, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type {
  AttachmentMeta,
  AttachmentUpload,
  KBArticle,
  KBArticlesReply,
  SupportConversation,
  SupportTicketsReply,
  SupportUnreadReply,
} from '@shared/cloud/support'
import type { NewTicket } from './support-link'

export async function getSupportUnreadCount(): Promise<number> {
  const { count } = await readJsonWithLimit<SupportUnreadReply>(apiPath`/support/unread-count`)
  // The type argument above checks nothing at run time, so a reply without a numeric count is
  // rejected here before it can reach a caller as a number.
  if (typeof count !== 'number') throw badReply()
  return count
}

export function listSupportTickets(filter: { limit: number }): Promise<SupportTicketsReply> {
  return readJsonWithLimit(withQuery(apiPath`/support/tickets`, filter))
}

export function getSupportTicket(id: string): Promise<SupportConversation> {
  return readJsonWithLimit(apiPath`/support/tickets/${id}`)
}

export function createSupportTicket(ticket: NewTicket): Promise<{ ticket: { id: string } }> {
  return sendJson('POST', apiPath`/support/tickets`, ticket)
}

/**
 * The service's reply is dropped: callers learn that it worked by the promise resolving, and have
 * to load the ticket again to see the new message.
 */
export async function replySupportTicket(
  id: string,
  reply: { content: string; attachments?: AttachmentMeta[] },
): Promise<void> {
  await sendJson('POST', apiPath`/support/tickets/${id}/replies`, reply)
}

export async function markSupportTicketRead(id: string): Promise<void> {
  await sendJson('POST', apiPath`/support/tickets/${id}/read`)
}

/**
 * The file is described without a key, which the attachments of a reply do carry. So this request
 * belongs before `replySupportTicket`.
 */
export function getAttachmentUploadUrl(ticketId: string, file: Omit<AttachmentMeta, 'key'>): Promise<AttachmentUpload> {
  return sendJson('POST', apiPath`/support/attachments/upload-url`, { ticketId, ...file })
}

/**
 * The key travels in the query and not as a part of the path, unlike the ids of tickets and
 * articles.
 */
export function getAttachmentDownloadUrl(key: string): Promise<{ downloadUrl: string }> {
  return readJsonWithLimit(withQuery(apiPath`/support/attachments/download-url`, { key }))
}

export function listKBArticles(filter: { search: string; limit: number }): Promise<KBArticlesReply> {
  return readJsonWithLimit(withQuery(apiPath`/support/knowledge-base`, filter))
}

export async function getKBArticle(id: string): Promise<{ article: KBArticle }> {
  return readJsonWithLimit(apiPath`/support/knowledge-base/${id}`)
}

export async function rateKBArticle(id: string, helpful: boolean): Promise<unknown> {
  return sendJson('POST', apiPath`/support/knowledge-base/${id}/rate`, { helpful })
}

import { badReply, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type { SupportUnreadReply } from '@shared/cloud/support'

type Paging = { page?: number; limit?: number }

export interface SupportTicket {
  id: string
  ticket_number: number
  status: string
  category: string
  subject: string
  user_unread_count: number
  created_at: string
  last_message_at: string
}

export interface KBArticle {
  id: string
  slug: string
  title: string
  category: string
  /** Markdown. */
  content: string
}

export async function getSupportUnreadCount(): Promise<number> {
  const { count } = await readJsonWithLimit<SupportUnreadReply>(apiPath`/support/unread-count`)
  if (typeof count !== 'number') throw badReply()
  return count
}

export function listSupportTickets(filter?: Paging & { status?: string }): Promise<{ tickets: SupportTicket[] }> {
  return readJsonWithLimit(withQuery(apiPath`/support/tickets`, filter))
}

export function listKBArticles(
  filter?: Paging & { search?: string; category?: string },
): Promise<{ articles: KBArticle[]; total: number }> {
  return readJsonWithLimit(withQuery(apiPath`/support/knowledge-base`, filter))
}

export async function getKBArticle(id: string): Promise<{ article: KBArticle }> {
  return readJsonWithLimit(apiPath`/support/knowledge-base/${id}`)
}

export async function rateKBArticle(id: string, helpful: boolean): Promise<unknown> {
  return sendJson('POST', apiPath`/support/knowledge-base/${id}/rate`, { helpful })
}

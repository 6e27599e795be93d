/** Opens the support page with a new ticket filled in. */

import { TICKET_CATEGORIES, type TicketCategory } from '@shared/cloud/support'
import { isRecord } from '@shared/json'

export const SUPPORT_ROUTE = '/support'

export interface NewTicket {
  subject: string
  category: TicketCategory
  /** Markdown. */
  content: string
}

/** The route's navigation state. */
export interface SupportRouteState {
  newTicket: NewTicket
}

/** Null when the route brings none. */
export function readSupportPrefill(state: unknown): NewTicket | null {
  const ticket = isRecord(state) ? state.newTicket : null
  if (!isRecord(ticket) || typeof ticket.subject !== 'string') return null
  const { subject, category, content } = ticket
  return {
    subject,
    category: TICKET_CATEGORIES.find((known) => known === category) ?? 'question',
    content: typeof content === 'string' ? content : '',
  }
}

const MOST_IDS = 10

/** For the people of support, so it stays in English. */
export function missingRecordingTicket(sessionIds: readonly string[]): NewTicket {
  const ids = [...new Set(sessionIds.filter(Boolean))]
  const lines = ids.slice(0, MOST_IDS).map((id) => `- ${id}`)
  if (ids.length > MOST_IDS) lines.push(`(and ${ids.length - MOST_IDS} more)`)
  const known = ids.length > 0 ? `The page lists these sessions:\n\n${lines.join('\n')}` : EMPTY_PAGE
  return { subject: 'Missing recording', category: 'bug', content: `A recording I made is missing. ${known}\n` }
}

const EMPTY_PAGE = 'The page for lost recordings shows nothing to recover on this computer.'

/** Also for the people of support. `language` is that of the person's recordings. */
export function termPackRequestTicket(language: string): NewTicket {
  const content = `I would like a word pack for this subject:\n\nSome words that it should know:\n\nMy recordings are in: ${language}\n`
  return { subject: 'A new word pack', category: 'suggestion', content }
}

/** Opens the support page with a new ticket filled in. */

import { isRecord } from '@shared/json'

export const SUPPORT_ROUTE = '/support'

export interface NewTicket {
  subject: string
  category: string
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
    category: typeof category === 'string' ? category : 'question',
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

/** Also for the people of support. */
export function termPackTicket(language: string): NewTicket {
  const content = `I would like a word pack.\n\n- Subject: \n- Language of my recordings: ${language}\n- Words that it should know: \n`
  return { subject: 'A word pack for ', category: 'feature', content }
}

const EMPTY_PAGE = 'The page for lost recordings shows nothing to recover on this computer.'

export function termPackRequestTicket(): NewTicket {
  const content = 'I would like a pack of words for this field:\n\nSome words that belong in it:\n'
  return { subject: 'A new pack of words', category: 'suggestion', content }
}

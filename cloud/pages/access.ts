import { Refusal } from '@cloud/http/refusal'
import type { ServiceEnv } from '@cloud/http/router'
import { hashToken, randomToken } from '@cloud/http/tokens'
import { isFromAnotherUser } from '@node/peer-user'
import { HOUR, MINUTE } from '@shared/time/durations'
import type { Context, MiddlewareHandler } from 'hono'
import { renderEnding } from './reply'
import { getWords, LANGUAGE_PARAMETER } from './words'

const TICKET_LIFETIME_MS = 5 * MINUTE
const KEY_LIFETIME_MS = HOUR

/**
 * Keeps the computer's other users out of the pages that open an account without its password.
 *
 * The address that starts a browser shows in the process list, so it carries a ticket that works once, not the secret.
 * The ticket is traded for a key that stays in the address. A cookie would also go to every other port of localhost.
 */
export class PageAccess {
  readonly #secret: string | undefined
  readonly #now: () => number
  /** Each with the time at which it expires. */
  readonly #tickets = new Map<string, number>()
  readonly #keys = new Map<string, number>()

  /** Without a secret the pages are open. */
  constructor(secret: string | undefined, now: () => number) {
    this.#secret = secret
    this.#now = now
  }

  createTicket(secret: string): string {
    if (!this.#secret || hashToken(secret) !== hashToken(this.#secret)) {
      throw new Refusal(403, 'FORBIDDEN', 'This is not the secret of the installation')
    }
    return this.#issue(this.#tickets, TICKET_LIFETIME_MS)
  }

  readonly middleware: MiddlewareHandler<ServiceEnv> = async (c, next) => {
    const { key = '', ticket = '' } = c.req.query()
    if (!this.#secret || this.#isValid(this.#keys, key)) return next()
    // Whoever watches the process list can be quicker than the browser.
    if (!this.#isValid(this.#tickets, ticket) || isFromAnotherUser(c.env.incoming.socket)) {
      const { t } = getWords(c)
      return renderEnding(c, { title: t('notFromAppTitle'), text: t('notFromAppText'), isQuiet: true }, 403)
    }
    this.#tickets.delete(ticket)
    const url = new URL(c.req.url)
    url.searchParams.delete('ticket')
    url.searchParams.set('key', this.#issue(this.#keys, KEY_LIFETIME_MS))
    return c.redirect(url.pathname + url.search, 303)
  }

  #issue(issued: Map<string, number>, lifetimeMs: number): string {
    for (const token of issued.keys()) if (!this.#isValid(issued, token)) issued.delete(token)
    const token = randomToken()
    issued.set(token, this.#now() + lifetimeMs)
    return token
  }

  #isValid(issued: Map<string, number>, token: string): boolean {
    return (issued.get(token) ?? 0) > this.#now()
  }
}

/** Adds this request's key and language to a path of the service, for a link or a redirect. */
export function withPageKey(c: Context, path: string): string {
  const kept = new URLSearchParams()
  for (const name of ['key', LANGUAGE_PARAMETER]) {
    const value = c.req.query(name)
    if (value) kept.set(name, value)
  }
  return kept.size > 0 ? `${path}${path.includes('?') ? '&' : '?'}${kept}` : path
}

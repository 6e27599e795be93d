/*
 * Decides who is calling, from the `Authorization` header, and puts that user into the context for
 * the handlers behind it. An API key is tried first and opens a few paths for reading; anything
 * else must be an access token whose session is still live.
 */
import type { UserEnv } from '@cloud/areas/account/user-router'
import { getUser } from '@cloud/areas/account/users'
import { findKeyOwner } from '@cloud/areas/api-keys/keys'
import { Refusal } from '@cloud/http/refusal'
import type { ServiceEnv } from '@cloud/http/router'
import type { MiddlewareHandler } from 'hono'
import { getAuthSession } from './auth-sessions'

/** What another program gets to see with a key. It changes nothing. */
const OPEN_TO_KEYS = /^\/api\/v1\/protected\/(action-items|projects|search|transcripts)(\/|$)/

export const requireUser: MiddlewareHandler<UserEnv> = (c, next) => {
  const keyOwner = findKeyOwner(c.var.store, c.req.header('Authorization'))
  if (keyOwner) {
    // GET `/api/v1/protected/projects/7` passes, `/api/v1/protected/projects-old` does not,
    // because a slash or the end must follow the name.
    const isOpen = c.req.method === 'GET' && OPEN_TO_KEYS.test(c.req.path)
    if (!isOpen) throw new Refusal(403, 'FORBIDDEN', 'An API key reads recordings and collections, and nothing else')
    // A key belongs to no session, so `authSessionId` stays unset here.
    c.set('user', keyOwner)
    return next()
  }
  const { user, authSessionId } = authenticate(c.var, c.req.header('Authorization'))
  c.set('user', user)
  c.set('authSessionId', authSessionId)
  return next()
}

/** A good signature is not enough: a token ends with its session, at once. */
export function authenticate({ store, tokens }: ServiceEnv['Variables'], authorization = '') {
  const claims = tokens.readAccessToken(authorization.replace(/^Bearer /i, ''))
  // A token carries the generation of its session; once the session has moved on to another, the
  // token is refused before it expires.
  const isLive = claims && getAuthSession(store, claims.session_id)?.access_generation === claims.generation
  const user = isLive && getUser(store, claims.sub)
  if (!user) throw new Refusal(401, 'bad_jwt', 'The access token is invalid or expired')
  return { user, authSessionId: claims.session_id }
}

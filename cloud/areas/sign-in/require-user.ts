import { getUser } from '@cloud/areas/account/users'
import { Refusal } from '@cloud/http/refusal'
import type { UserEnv } from '@cloud/http/router'
import type { MiddlewareHandler } from 'hono'
import { getAuthSession } from './auth-sessions'

/** A good signature is not enough: a token ends with its session, at once. */
export const requireUser: MiddlewareHandler<UserEnv> = (c, next) => {
  const { store, tokens } = c.var
  const claims = tokens.readAccessToken(c.req.header('Authorization')?.replace(/^Bearer /i, '') ?? '')
  const isLive = claims && getAuthSession(store, claims.session_id)?.access_generation === claims.generation
  const user = isLive && getUser(store, claims.sub)
  if (!user) throw new Refusal(401, 'bad_jwt', 'The access token is invalid or expired')

  c.set('user', user)
  c.set('authSessionId', claims.session_id)
  return next()
}

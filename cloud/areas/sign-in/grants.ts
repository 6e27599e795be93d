import { getUser, type User } from '@cloud/areas/account/users'
import type { ServiceEnv } from '@cloud/http/router'
import { hashToken, randomToken, type Tokens } from '@cloud/http/tokens'
import { type AuthSession, insertAuthSession, rotateRefreshToken } from './auth-sessions'

type Service = ServiceEnv['Variables']

/** A session as the sign-in client stores it. */
export interface Grant {
  access_token: string
  token_type: 'bearer'
  expires_in: number
  expires_at: number
  refresh_token: string
  user: ReturnType<typeof authUserOf>
}

export function grantNewSession({ store, tokens }: Service, user: User): Grant {
  const refreshToken = randomToken()
  return grantOf(tokens, user, insertAuthSession(store, user.id, hashToken(refreshToken)), refreshToken)
}

export function grantRefresh({ store, tokens }: Service, refreshToken: string): Grant | undefined {
  const successor = tokens.successorOf(refreshToken)
  const session = rotateRefreshToken(store, hashToken(refreshToken), hashToken(successor))
  const user = session && getUser(store, session.user_id)
  return user && grantOf(tokens, user, session, successor)
}

function grantOf(tokens: Tokens, user: User, session: AuthSession, refreshToken: string): Grant {
  const access = tokens.signAccessToken({ sub: user.id, session_id: session.id, generation: session.access_generation })
  return {
    access_token: access.token,
    token_type: 'bearer',
    expires_in: tokens.accessLifetimeSeconds,
    expires_at: access.expiresAt,
    refresh_token: refreshToken,
    user: authUserOf(user),
  }
}

/** A user as the sign-in client knows one. */
export function authUserOf(user: User) {
  return {
    id: user.id,
    aud: 'authenticated',
    role: 'authenticated',
    email: user.email,
    email_confirmed_at: user.confirmed_at ?? undefined,
    app_metadata: { provider: user.provider },
    user_metadata: user.full_name ? { full_name: user.full_name, name: user.full_name } : {},
    created_at: user.created_at,
    updated_at: user.updated_at,
  }
}

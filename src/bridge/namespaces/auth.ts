/*
 * Declares the sign-in operations: requests that hand the token and user id to the main process or
 * start a sign-in, and two pushes that report back. An OAuth callback carries either tokens or an
 * error, so a listener has to tell them apart before it reads a token.
 */
import type { IpcSuccessResult } from '@shared/results'
import type * as z from 'zod'
import { push, removeListener, request } from '../operations'
import type * as schemas from '../schemas/auth'

export type OAuthBuildChannel = 'store' | 'installer'

export interface OAuthTokens {
  accessToken: string
  refreshToken: string
}

export interface OfflineAuthState {
  mayUseGrace: boolean
  daysRemaining: number
  graceExpiresAt: number | null
  lastOnlineAt: number | null
  graceDays: number
}

/**
 * Taken from the schema as a type only, so the page's code does not load the schema module for it.
 */
type AccessToken = z.infer<typeof schemas.accessToken>

/**
 * A constant of its own, because the `on…` and `off…` entries below must refer to the same push.
 */
const onAuthOnlineConfirmed = push.registry<[]>('auth:online-confirmed')

export const auth = {
  clearCachedToken: request<() => void>('auth:clear-cached-token'),
  getOAuthRedirectUrl:
    request<() => { url: string; isLocalhost: boolean; build: OAuthBuildChannel }>('auth:get-oauth-redirect-url'),
  getOfflineState: request<() => IpcSuccessResult<{ state: OfflineAuthState }>>('auth:get-offline-state'),
  onAuthOnlineConfirmed,
  offAuthOnlineConfirmed: removeListener(onAuthOnlineConfirmed),
  onOAuthCallback: push.disposer<[result: OAuthTokens | { error: string }]>('auth:oauth-callback'),
  openOAuth: request<(url: string) => IpcSuccessResult>('auth:open-oauth'),
  setCurrentUser: request<(userId: string | null) => void>('auth:set-current-user'),
  setToken: request<(token: AccessToken | null) => IpcSuccessResult>('auth:set-token'),
  startInAppAuth:
    request<(url: string) => IpcSuccessResult<OAuthTokens> | { success: false; cancelled: true }>(
      'auth:startInAppAuth',
    ),
}

/** Sign-in through the person's own browser. There is at most one attempt; a new one makes the old one inert. */

import { desktop, launchValues } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { type OAuthAttemptInfo, recordSigninCallbackFailure } from '@renderer/lib/reports/signin-failures'
import { requestProviderUrl, requestSessionOfTokens } from '@renderer/lib/session/auth-service'
import { beginSession } from '@renderer/lib/session/sign-in'
import { type BrowserSignInMethod, SIGN_UP_PATH, type SignInProvider } from '@shared/cloud/sign-in'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import { MINUTE } from '@shared/time/durations'
import { accountWords } from './words'

/**
 * Counted from the moment the browser has opened, not from the click.
 */
export const OAUTH_TIMEOUT_MS = 5 * MINUTE

/**
 * Has to contain a query already, because the redirect address is appended with `&`.
 */
const WEB_SIGNUP_URL = launchValues.cloud.webUrl + SIGN_UP_PATH

/**
 * Has no entry for `signup`, which is why `describeTimeout` handles that method before it looks
 * here.
 */
export const PROVIDER_NAMES: Record<SignInProvider, string> = { google: 'Google', azure: 'Microsoft', apple: 'Apple' }

declare global {
  interface WindowEventMap {
    'oauth-error': CustomEvent<{ message: string }>
  }
}

/**
 * Compared by identity with `current`: two attempts with the same provider are still different
 * attempts.
 */
interface Attempt {
  provider: BrowserSignInMethod
  /** Both known once the browser is open. */
  info?: OAuthAttemptInfo
  timer?: ReturnType<typeof setTimeout>
}

let current: Attempt | null = null

/**
 * Asks for the redirect address first, since both the sign-up page and the provider's address must
 * contain it.
 */
async function signInWithOAuthDesktop(provider: BrowserSignInMethod): Promise<OAuthAttemptInfo> {
  const { url, isLocalhost, build } = await desktop.auth.getOAuthRedirectUrl()
  const address =
    provider === 'signup'
      ? `${WEB_SIGNUP_URL}&${new URLSearchParams({ redirect_to: url })}`
      : await requestProviderUrl(provider, url)
  const opened = await desktop.auth.openOAuth(address)
  if (!opened.success) throw new Error(opened.error)
  return { build, callback: isLocalhost ? 'loopback' : 'protocol' }
}

/** Resolves when the browser is open. The end comes as a new session or as the window event `oauth-error`. */
export async function startOAuthAttempt(provider: BrowserSignInMethod): Promise<void> {
  clearOAuthAttempt()
  const attempt: Attempt = { provider }
  current = attempt
  try {
    const info = await signInWithOAuthDesktop(provider)
    // While the browser was opening, a newer attempt or a cancel may have taken over. Setting a
    // timer now would later fail an attempt that is not this one.
    if (current !== attempt) return
    attempt.info = info
    attempt.timer = setTimeout(() => {
      failOAuthAttempt('timeout', describeTimeout(provider))
    }, OAUTH_TIMEOUT_MS)
  } catch (error) {
    // A replaced attempt stays silent towards the page, but its caller still gets the rejection.
    if (current === attempt) failOAuthAttempt('start_failed', describeFailure(errorMessage(error)))
    throw error
  }
}

export function clearOAuthAttempt(): void {
  // Does nothing when there is no attempt or its timer has not been set.
  clearTimeout(current?.timer)
  current = null
}

export function setupOAuthCallbackListener(): Unsubscribe {
  return desktop.auth.onOAuthCallback(async (payload) => {
    if ('error' in payload) {
      console.warn('[OAuth] Callback error:', payload.error)
      failOAuthAttempt('callback_error', describeFailure(payload.error))
      return
    }
    console.info('[OAuth] Setting session from callback tokens')
    try {
      // The attempt is not cleared here. The new session reaches `showUser` in the store, whose
      // `cancelSSO` stops the timer.
      await beginSession(await requestSessionOfTokens(payload.accessToken, payload.refreshToken))
    } catch (error) {
      console.warn('[OAuth] Failed to set session:', error)
      failOAuthAttempt('session_error', describeFailure(errorMessage(error)))
    }
  })
}

function failOAuthAttempt(reason: string, message: string): void {
  // Needs `info`, so only failures after the browser opened are recorded. It must run before the
  // clearing below, which drops `current`.
  if (current?.info) recordSigninCallbackFailure({ method: current.provider, ...current.info, reason, at: Date.now() })
  clearOAuthAttempt()
  // The store listens for this event and ends its loading state there, so this module need not
  // import the store.
  window.dispatchEvent(new CustomEvent('oauth-error', { detail: { message } }))
}

function describeTimeout(method: BrowserSignInMethod): string {
  const { t } = getT(accountWords)
  return method === 'signup' ? t('signUpTimedOut') : t('signInSsoTimedOut', { provider: PROVIDER_NAMES[method] })
}

/**
 * A detail of nothing but spaces would leave the sentence hanging after its colon, so the general
 * message takes over.
 */
function describeFailure(rawDetail: string): string {
  const detail = rawDetail.trim()
  const { t } = getT(accountWords)
  return detail ? t('signInSsoFailedDetail', { detail }) : t('signInFailed')
}

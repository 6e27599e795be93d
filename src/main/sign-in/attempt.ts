/**
 * One sign-in through the browser. Any web page can reach the loopback port or open one of our links, and would
 * sign the person in to a stranger's account: so a callback counts only while an attempt is open, and only when
 * it brings back the random value that went out inside the redirect address.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto'
import { auth, type OAuthTokens } from '@bridge/namespaces/auth'
import { getCurrentUserId } from '@main/session'
import { getMainWindow, showMainWindowAt } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import { createLogger } from '@node/log'
import { deferred } from '@shared/deferred'
import { MINUTE } from '@shared/time/durations'

const log = createLogger('OAuth')

export type SignInOutcome = OAuthTokens | { error: string }

export interface Attempt {
  readonly redirectUrl: URL
  /** By its outcome, by the time limit, or by a newer attempt. */
  readonly ended: Promise<void>
  /** Takes the outcome; the main window's page unless somebody else waits for it. */
  deliver(outcome: SignInOutcome): void
}

const ATTEMPT_TIMEOUT_MS = 15 * MINUTE

let current: { attempt: Attempt; state: string; end(): void } | null = null

/** Ends the attempt before it. */
export function openAttempt(callbackAddress: string): Attempt {
  endAttempt()
  const state = randomBytes(24).toString('base64url')
  const timer = setTimeout(endAttempt, ATTEMPT_TIMEOUT_MS).unref()
  const ended = deferred()
  const attempt = {
    redirectUrl: new URL(`${callbackAddress}?state=${state}`),
    ended: ended.promise,
    deliver: deliverToMainWindow,
  }
  current = {
    attempt,
    state,
    end() {
      clearTimeout(timer)
      ended.resolve()
    },
  }
  return attempt
}

export function getOpenAttempt(): Attempt | null {
  return current?.attempt ?? null
}

export function endAttempt(): void {
  current?.end()
  current = null
}

/**
 * None does once somebody has signed in another way: they may be recording, and must not find themselves in another
 * account.
 */
export function belongsToOpenAttempt(callback: URL): boolean {
  if (!current || getCurrentUserId()) return false
  const expected = Buffer.from(current.state)
  const given = Buffer.from(callback.searchParams.get('state') ?? '')
  return given.length === expected.length && timingSafeEqual(given, expected)
}

/** Ends the attempt with what a callback brought. Null when the callback is not that of the open attempt. */
export function handleOAuthTokens(callback: URL, fields: URLSearchParams): SignInOutcome | null {
  const attempt = getOpenAttempt()
  if (!attempt || !belongsToOpenAttempt(callback)) {
    log.warn('Ignoring a callback that belongs to no open sign-in')
    return null
  }
  const outcome = outcomeOf(fields)
  if ('error' in outcome) log.warn('Error:', outcome.error)
  else log.info('Got tokens, forwarding to renderer')
  endAttempt()
  attempt.deliver(outcome)
  return outcome
}

/** For a callback whose fields stand in the address itself. */
export function receiveCallbackAddress(callback: URL): void {
  handleOAuthTokens(callback, fieldsOf(callback))
}

export function fieldsOf({ search, hash }: URL): URLSearchParams {
  return new URLSearchParams(`${hash.slice(1)}&${search.slice(1)}`)
}

function outcomeOf(fields: URLSearchParams): SignInOutcome {
  const accessToken = fields.get('access_token')
  const refreshToken = fields.get('refresh_token')
  if (accessToken && refreshToken) return { accessToken, refreshToken }
  return { error: fields.get('error_description') || fields.get('error') || 'Unknown OAuth error' }
}

function deliverToMainWindow(outcome: SignInOutcome): void {
  safeSend(getMainWindow(), auth.onOAuthCallback, outcome)
  showMainWindowAt()
}

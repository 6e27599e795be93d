/** The requests to the sign-in service. Nothing here keeps a session: that is `stored-session`. */

import { launchValues } from '@renderer/lib/desktop'
import { ACCOUNT_PATH, APP_EMAIL_REDIRECT, AUTH_PATH, type SignInProvider } from '@shared/cloud/sign-in'
import { errorCode, errorMessage } from '@shared/errors'
import { isRecord, parseJson } from '@shared/json'
import { SECOND } from '@shared/time/durations'
import { type StoredSession, sessionFromReply } from './stored-session'

const REQUEST_TIMEOUT_MS = 15 * SECOND
const REFUSING_STATUSES = [400, 401, 403]

export type RefreshOutcome =
  | { kind: 'renewed'; session: StoredSession }
  /** The service itself said no. */
  | { kind: 'refused'; status: number; message: string }
  /** No response, or none that says anything about the session. */
  | { kind: 'failed'; message: string }

function authUrl(): string {
  return launchValues.cloud.apiUrl + AUTH_PATH
}

const fetchInTime: typeof fetch = (address, options) =>
  fetch(address, { ...options, signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) })

/** A client without memory, loaded on demand: a start with a stored session does not need it. */
async function connect(url = authUrl()) {
  const { GoTrueClient } = await import('@supabase/auth-js')
  return new GoTrueClient({
    url,
    storageKey: `quorvel-${crypto.randomUUID()}`,
    fetch: fetchInTime,
    persistSession: false,
    autoRefreshToken: false,
    skipAutoInitialize: true,
    throwOnError: true,
  })
}

export async function requestPasswordSession(email: string, password: string): Promise<StoredSession> {
  const { data } = await (await connect()).signInWithPassword({ email, password })
  return requireSession(data.session)
}

/** Has the service check the tokens that came back from the browser and name their user. */
export async function requestSessionOfTokens(accessToken: string, refreshToken: string): Promise<StoredSession> {
  const { data } = await (await connect()).setSession({ access_token: accessToken, refresh_token: refreshToken })
  return requireSession(data.session)
}

/** Sends nothing: the address is for the person's browser, which does not know the API's certificate. */
export async function requestProviderUrl(provider: SignInProvider, redirectTo: string): Promise<string> {
  const { data } = await (await connect(launchValues.cloud.webUrl + AUTH_PATH)).signInWithOAuth({
    provider,
    options: { redirectTo, skipBrowserRedirect: true },
  })
  if (!data.url) throw new Error('No OAuth URL')
  return data.url
}

export async function resetPassword(email: string): Promise<void> {
  await (await connect()).resetPasswordForEmail(email, { redirectTo: launchValues.cloud.webUrl + ACCOUNT_PATH })
}

export async function resendConfirmation(email: string): Promise<void> {
  await (await connect()).resend({ type: 'signup', email, options: { emailRedirectTo: APP_EMAIL_REDIRECT } })
}

/**
 * The sessions of the person's other devices end with it. Written out like the refresh: the library would renew the
 * session by itself, and keep the new tokens where nobody finds them.
 */
export async function requestPasswordChange({ access_token }: StoredSession, password: string): Promise<void> {
  const reply = await fetchInTime(`${authUrl()}/user`, {
    method: 'PUT',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${access_token}` },
    body: JSON.stringify({ password }),
  })
  if (reply.ok) return
  const body = parseJson(await reply.text())
  const reason = isRecord(body) ? (body.message ?? body.msg) : null
  throw Object.assign(new Error(String(reason ?? reply.statusText)), { status: reply.status })
}

/** Ends this one session at the service; those of the person's other devices stay. */
export async function revokeSession(session: StoredSession): Promise<void> {
  const { error } = await (await connect()).admin.signOut(session.access_token, 'local')
  if (error) throw error
}

/**
 * One request, written out: the library's own refresh tries again for half a minute while every read waits, and
 * takes any odd reply, a 429 included, for the end of the session.
 */
export async function requestRefresh(refreshToken: string): Promise<RefreshOutcome> {
  try {
    const reply = await fetchInTime(`${authUrl()}/token?grant_type=refresh_token`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ refresh_token: refreshToken }),
    })
    return readRefreshReply(reply, parseJson(await reply.text()))
  } catch (error) {
    return { kind: 'failed', message: errorMessage(error) }
  }
}

export function isEmailNotConfirmedError(error: unknown): boolean {
  return errorCode(error) === 'email_not_confirmed' || /email not confirmed/i.test(errorMessage(error))
}

function readRefreshReply({ ok, status }: Response, body: unknown): RefreshOutcome {
  // A hotel's sign-in page or a proxy responds in the service's place, but not in JSON.
  if (!isRecord(body)) return { kind: 'failed', message: `unreadable reply with status ${status}` }
  const session = ok ? sessionFromReply(body) : null
  if (session) return { kind: 'renewed', session }
  const message = String(body.message ?? body.msg ?? body.error ?? 'no session in the reply')
  const isRefused = ok ? !body.access_token : REFUSING_STATUSES.includes(status)
  return isRefused ? { kind: 'refused', status, message } : { kind: 'failed', message }
}

function requireSession(reply: unknown): StoredSession {
  const session = sessionFromReply(reply)
  if (!session) throw new Error('The sign-in service answered without a session')
  return session
}

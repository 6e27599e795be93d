/** Every request of the pages to the cloud service. The operations stand beside this file, one file per area. */

import { launchValues } from '@renderer/lib/desktop'
import { getEffectiveUiLanguage } from '@renderer/lib/i18n'
import { getUsableSession } from '@renderer/lib/session/access-token'
import { forceSignOut } from '@renderer/lib/session/force-sign-out'
import { refreshSession } from '@renderer/lib/session/refresh'
import { readStoredSession, type StoredSession } from '@renderer/lib/session/stored-session'
import { AppError, errorMessage } from '@shared/errors'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { SECOND } from '@shared/time/durations'
import { APIError } from './api-error'
import { getClientPlatformHeader } from './client-header'
import { assertRequestMayLeave } from './may-leave'

export { APIError }

export const READ_TIMEOUT_MS = 20 * SECOND

export interface CloudRequestInit extends RequestInit {
  /** For work that may outlast a sign-in: when somebody else is signed in by now, nothing is sent. */
  userId?: string | null
}

/** Resolves with the reply whatever its status. A 401 is followed by one refresh and one more try. */
export async function fetchWithAuthRaw(
  endpoint: string,
  options: CloudRequestInit = {},
  retryOnAuthError = true,
): Promise<Response> {
  if (!endpoint.startsWith('/api/')) throw new AppError('BAD_INPUT', `${endpoint} is not a path of the cloud service`)
  await assertRequestMayLeave(endpoint, options)
  const session = await getUsableSession()
  if (!session) throw authRequired(await readStoredSession())
  if (options.userId && options.userId !== session.user.id) throw authRequired(null)

  const sendAs = (sender: StoredSession) => send(endpoint, options, sender.access_token)
  const first = await sendAs(session)
  const reply = first.status === 401 && retryOnAuthError ? ((await retryRenewed(session, sendAs)) ?? first) : first

  // An answer that comes after its user has left must not reach the next one's screen or cache.
  if (reply.ok && (await readStoredSession())?.user.id !== session.user.id) throw authRequired(null)
  return reply
}

/** Throws an `APIError` for any reply but a success. */
export async function fetchWithAuth(
  endpoint: string,
  options: CloudRequestInit = {},
  retryOnAuthError = true,
): Promise<Response> {
  const reply = await fetchWithAuthRaw(endpoint, options, retryOnAuthError)
  if (!reply.ok) throw await errorOfReply(reply)
  return reply
}

/** A plain read. One limit covers all of it, from the token to the last byte. */
export function readJsonWithLimit<Reply>(endpoint: string, limitMs = READ_TIMEOUT_MS): Promise<Reply> {
  const read = async (signal: AbortSignal) => readJson<Reply>(await fetchWithAuth(endpoint, { signal }))
  return withReadLimit(read, limitMs, 'The request timed out.')
}

/** A change, without a time limit: giving up would not undo it. */
export async function sendJson<Reply>(
  method: 'POST' | 'PUT' | 'PATCH' | 'DELETE',
  endpoint: string,
  body?: object,
): Promise<Reply> {
  return readJson<Reply>(await fetchWithAuth(endpoint, { method, body: JSON.stringify(body) }))
}

export async function withReadLimit<Result>(
  read: (signal: AbortSignal) => Promise<Result>,
  limitMs: number,
  message: string,
): Promise<Result> {
  const controller = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      reject(new APIError(message, 0, 'TIMEOUT'))
      controller.abort()
    }, limitMs)
  })
  try {
    return await Promise.race([limit, read(controller.signal)])
  } finally {
    clearTimeout(timer)
  }
}

/** Every JSON reply of the service is an object. */
export async function readJson<Reply>(reply: Response): Promise<Reply> {
  const body = parseJson(await overNetwork(reply.url, reply.text()))
  if (!isRecord(body)) throw badReply(reply.status)
  return body as Reply
}

export function badReply(status = 200): APIError {
  return new APIError('The reply of the service cannot be read (response_contract_violation)', status, 'BAD_REPLY')
}

/** The reply of the second try; null when there was none. Only a definite refusal ends the session. */
async function retryRenewed(
  session: StoredSession,
  sendAs: (sender: StoredSession) => Promise<Response>,
): Promise<Response | null> {
  const outcome = await refreshSession(session)
  if (outcome.kind === 'refused') void forceSignOut(session, { cleansUp: true })
  if (outcome.kind !== 'renewed') return null

  const reply = await sendAs(outcome.session)
  if (reply.status === 401) void forceSignOut(outcome.session, { cleansUp: true })
  return reply
}

function send(endpoint: string, options: RequestInit, token: string): Promise<Response> {
  const headers = new Headers(options.headers)
  headers.set('Authorization', `Bearer ${token}`)
  headers.set('X-Quorvel-Client', getClientPlatformHeader())
  // The browser itself asks for English.
  headers.set('Accept-Language', getEffectiveUiLanguage())
  if (!headers.has('Content-Type') && !(options.body instanceof FormData)) {
    headers.set('Content-Type', 'application/json')
  }
  const url = launchValues.cloud.apiUrl + endpoint
  return overNetwork(url, fetch(url, { ...options, headers }))
}

async function overNetwork<Result>(url: string, transfer: Promise<Result>): Promise<Result> {
  try {
    return await transfer
  } catch (error) {
    if (!(error instanceof TypeError && /fetch|Failed|network/.test(error.message))) throw error
    // The query may hold what the person typed.
    console.warn(`[API] Network error for ${url.split('?')[0]}: ${error.message}`)
    const advice = `Could not reach ${launchValues.cloud.apiUrl}. Check your internet connection.`
    throw new APIError(`Network error: ${advice} (${errorMessage(error)})`, 0, 'NETWORK_ERROR')
  }
}

/** The texts differ so that somebody who is merely offline is not told to sign in again. */
function authRequired(kept: StoredSession | null): APIError {
  const message = kept ? 'No network to renew the sign-in' : 'Not authenticated'
  return new APIError(message, 401, 'AUTH_REQUIRED')
}

async function errorOfReply(reply: Response): Promise<APIError> {
  const parsed: unknown = await reply.json().catch(() => null)
  const body = isRecord(parsed) ? parsed : { error: reply.statusText }
  console.warn('[API] Error response:', reply.status, JSON.stringify(body))
  const message = [body.error, body.message].find(isNonEmptyText) ?? `API request failed: ${reply.statusText}`
  return new APIError(message, reply.status, isNonEmptyText(body.code) ? body.code : undefined, body, reply.headers)
}

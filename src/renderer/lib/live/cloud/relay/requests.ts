/** The requests around a live stream. Only the creation of the session rejects. */

import {
  APIError,
  badReply,
  fetchWithAuthRaw,
  READ_TIMEOUT_MS,
  readJson,
  sendJson,
  withReadLimit,
} from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { getT } from '@renderer/lib/i18n'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import {
  type HeartbeatReply,
  LANGUAGE_NOT_LIVE,
  type PauseEvent,
  type PcmBeacon,
  type StateHeartbeat,
  type StreamingSessionReply,
  type StreamingSessionRequest,
} from '@shared/cloud/live'
import { errorMessage } from '@shared/errors'
import { isNonEmptyText, isRecord } from '@shared/json'
import { relayWords } from './words'

export interface StreamingSessionOptions {
  language?: string
  highAccuracyDiarization?: boolean
  attendeeKeyterms?: string[]
  translationTarget?: string
  startMeta?: { projectIds?: string[]; calendarEventId?: string | null; calendarSeriesId?: string | null }
}

/**
 * Builds the body without side effects, so it can be tested without a request. Choices that were
 * not made are left out altogether rather than sent as null, false or an empty list.
 */
export function buildStreamingSessionBody(options: StreamingSessionOptions): StreamingSessionRequest {
  const { attendeeKeyterms, language, highAccuracyDiarization, translationTarget, startMeta = {} } = options
  const { calendarEventId, calendarSeriesId } = startMeta
  // Blank ids go, and the `Set` drops duplicates while keeping the first order: 'c-1', 'c-1', ' ',
  // 'c-2' becomes 'c-1', 'c-2'. Without `projectIds` the set is simply empty.
  const projectIds = [...new Set(startMeta.projectIds?.filter((id) => id.trim()))]
  // Spreading false, undefined, null, 0 or an empty string adds no key, which is what makes each
  // `&&` here an optional field.
  return {
    ...(attendeeKeyterms?.length && { attendeeKeyterms }),
    ...(language && { language }),
    ...(highAccuracyDiarization === true && { highAccuracyDiarization }),
    ...(projectIds.length > 0 && { projectIds }),
    ...(calendarEventId && { calendarEventId }),
    ...(calendarSeriesId && { calendarSeriesId }),
    ...(translationTarget && { translation: { target: translationTarget, on: false } }),
  }
}

/** Rejects with an `APIError` whose message can be shown. */
export function createStreamingSession(options: StreamingSessionOptions): Promise<StreamingSessionReply> {
  // Reading the body happens inside `create` too, so the limit covers the whole exchange and not
  // just the wait for headers.
  async function create(signal: AbortSignal) {
    const reply = await post(apiPath`/streaming/session`, buildStreamingSessionBody(options), signal)
    if (!reply.ok) throw await creationError(reply)
    const session = await readJson<StreamingSessionReply>(reply)
    // A success status is not enough: without an id, an address or settings no stream can be
    // opened, so such a reply is rejected here rather than later in the connection.
    if (!session.sessionId || !session.relayUrl || !session.settings) throw badReply(reply.status)
    return session
  }
  return withReadLimit(create, READ_TIMEOUT_MS, getT(relayWords).t('streamCreateSessionFailed'))
}

/** Changes where the running recording will be filed. */
export async function fileLiveSession(sessionId: string, projectId: string, on: boolean): Promise<void> {
  await sendJson('POST', apiPath`/streaming/session/${sessionId}/collections`, { projectId, on })
}

export async function postHeartbeat(sessionId: string): Promise<{ streamStale: boolean }> {
  try {
    const reply = await readJson<HeartbeatReply>(await postToSession(sessionId, 'heartbeat', {}))
    // Only a literal true counts, so a missing field leaves the stream alone.
    return { streamStale: reply.streamStale === true }
  } catch {
    // A failed heartbeat says nothing about the stream, so it reports it as not stale instead of
    // rejecting.
    return { streamStale: false }
  }
}

export async function postStateHeartbeat(sessionId: string, state: StateHeartbeat): Promise<void> {
  await postToSession(sessionId, 'state-heartbeat', state).catch(() => {})
}

export async function postPcmBeacon(sessionId: string, beacon: PcmBeacon): Promise<void> {
  await postToSession(sessionId, 'pcm-beacon', beacon).catch(() => {})
}

/**
 * Does nothing before a session exists. `at` is left out of the parameter type because it is
 * stamped here, from the local clock at the time of the call.
 */
export async function postPauseEvent(sessionId: string | null, event: Omit<PauseEvent, 'at'>): Promise<void> {
  if (!sessionId) return
  await postToSession(sessionId, 'pause-event', { ...event, at: Date.now() }).catch((error) =>
    console.debug('[Recording] postPauseEvent failed (non-blocking):', error),
  )
}

/**
 * Must not reject when the request fails: `RelayConnection.close` starts it with `void` and does
 * not wait, so nobody would handle the error. `reason` goes to the log and the breadcrumb only;
 * the relay gets just the token.
 */
export async function retireParkedRelay(sessionId: string, token: string, reason: 'stop' | 'discard'): Promise<void> {
  console.info(`[Recording] Asking the parked relay to end its stream (${reason})`)
  try {
    await postToSession(sessionId, 'relay-retire', { token })
  } catch (error) {
    console.warn('[Recording] Relay retire request failed; the relay ends the stream when its park expires:', error)
    recordingBreadcrumb('relay_retire_failed', { sessionId, reason, error: errorMessage(error) }, 'warning')
  }
}

/** With a time limit: beats that hang would use up the browser's connections to the service. */
export async function postToSession(sessionId: string, action: string, body: object): Promise<Response> {
  // Each call gets its own signal, so the time of one request never counts against another. A
  // timeout rejects, and the callers in this module catch it.
  return post(apiPath`/streaming/session/${sessionId}/${action}`, body, AbortSignal.timeout(READ_TIMEOUT_MS))
}

function post(path: string, body: object, signal: AbortSignal): Promise<Response> {
  return fetchWithAuthRaw(path, { method: 'POST', body: JSON.stringify(body), signal })
}

async function creationError(reply: Response): Promise<APIError> {
  // A body that is not JSON, such as a proxy's HTML page, becomes null here, so the parse error
  // does not hide the HTTP failure.
  const parsed: unknown = await reply.json().catch(() => null)
  const body = isRecord(parsed) ? parsed : { error: reply.statusText }
  // Only this case carries a code in the error, so a caller can tell a language that is not
  // offered live from other failures without comparing messages.
  if (body.error === LANGUAGE_NOT_LIVE) {
    const message = isNonEmptyText(body.message) ? body.message : 'This language is not available live'
    return new APIError(message, reply.status, LANGUAGE_NOT_LIVE, body)
  }
  // The status text may be empty, as it is over HTTP/2, and a JSON body may lack `error`, like
  // `{}` with 503. Both end in the translated sentence.
  const message = isNonEmptyText(body.error) ? body.error : getT(relayWords).t('streamCreateSessionFailed')
  return new APIError(message, reply.status, undefined, body)
}

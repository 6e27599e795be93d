/** The main process's only client of the cloud service. */
import { type IncomingMessage, request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import { buffer } from 'node:stream/consumers'
import { withSession } from '@main/session'
import { getShell } from '@main/shell'
import { AppError, errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { isRecord, parseJson } from '@shared/json'
import { SECOND } from '@shared/time/durations'
import { getCloudLocation } from './addresses'
import { findProxyAgent } from './proxy-agent'

export interface CloudRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Sent as JSON. */
  body?: unknown
  /** Sent in place of a body. */
  form?: FormData
  /** Over the whole answer, not only its headers. */
  timeoutMs?: number
  /** Ends the request, which then rejects with the signal's reason. */
  signal?: AbortSignal
  /** An answer without content will do, as it does for every change and deletion. */
  mayBeEmpty?: boolean
  /** Whose data the request is about. When somebody else is signed in, it is not sent and rejects with `USER_CHANGED`. */
  owner?: UserId
}

/** `status` is 0 when the service sent no answer; the code is then `NETWORK_ERROR`, `TIMEOUT` or `BAD_REPLY`. */
export class CloudError extends AppError {
  constructor(
    readonly status: number,
    code: string,
    message: string,
    readonly body?: unknown,
    /** The header of that name, as it came. */
    readonly retryAfter?: string,
  ) {
    super(code, message)
  }
}

const TIMEOUT_MS = 30 * SECOND
const SYSTEM_NAMES = { win32: 'windows', darwin: 'mac', linux: 'linux' }

/**
 * Asks as the signed-in user and returns the reply's JSON, which the caller still has to check. Rejects with a
 * `CloudError`, with `NO_USER` when nobody is signed in, and with `USER_CHANGED` when somebody else is by now.
 */
export function requestCloud(path: `/api/${string}`, request: CloudRequest = {}): Promise<unknown> {
  return withSession(
    ({ accessToken }) =>
      send(path, request, {
        Authorization: `Bearer ${accessToken}`,
        'X-Quorvel-Client': getMainClientPlatformHeader(),
      }),
    request.owner,
  )
}

/** Says nothing about who asks. */
export function requestCloudAnonymously(path: `/api/${string}`, request: CloudRequest = {}): Promise<unknown> {
  return send(path, request, {})
}

function getMainClientPlatformHeader(): string {
  const { platform, version } = getShell().app
  return `desktop-${SYSTEM_NAMES[platform]}@${version || 'unknown'}`
}

async function send(path: string, request: CloudRequest, headers: Record<string, string>): Promise<unknown> {
  const timeLimit = AbortSignal.timeout(request.timeoutMs ?? TIMEOUT_MS)
  const signal = request.signal ? AbortSignal.any([timeLimit, request.signal]) : timeLimit
  const { status, retryAfter, text } = await openReply(path, request, headers, signal)
    .then(async (reply) => ({
      status: reply.statusCode ?? 0,
      retryAfter: reply.headers['retry-after'],
      text: (await buffer(reply)).toString(),
    }))
    .catch((error: unknown) => {
      request.signal?.throwIfAborted()
      throw unanswered(error, timeLimit)
    })
  const body = parseJson(text)
  if (status < 300 && isRecord(body)) return body
  const { method = 'GET', mayBeEmpty = ['PUT', 'PATCH', 'DELETE'].includes(method) } = request
  // A hotel's network always has something to show.
  if (status < 300 && mayBeEmpty && text === '') return {}
  if (isFromLocalNetwork(status)) {
    throw new CloudError(0, 'BAD_REPLY', 'The answer did not come from the cloud service')
  }
  const { code, error } = isRecord(body) ? body : { code: undefined, error: undefined }
  throw new CloudError(
    status,
    typeof code === 'string' ? code : `HTTP_${status}`,
    typeof error === 'string' ? error : `HTTP ${status}`,
    body,
    retryAfter,
  )
}

/**
 * A hotel's network answers in place of every address until somebody has signed in to it: with a page, a redirect to that
 * page, or the status that is meant for this. To be asked once the reply is not one that the request could have.
 */
export function isFromLocalNetwork(status: number): boolean {
  return status < 400 || status === 511
}

function unanswered(error: unknown, timeLimit: AbortSignal): CloudError {
  return timeLimit.aborted
    ? new CloudError(0, 'TIMEOUT', 'The cloud service did not answer in time')
    : new CloudError(0, 'NETWORK_ERROR', errorMessage(error))
}

/** Not `fetch`, which cannot be told to trust one certificate. */
async function openReply(
  path: string,
  { method = 'GET', body, form }: CloudRequest,
  headers: Record<string, string>,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  const { apiUrl, certificate } = getCloudLocation()
  const agent = await findProxyAgent(apiUrl)
  const encoded = form && new Response(form)
  const bytes = encoded ? Buffer.from(await encoded.arrayBuffer()) : JSON.stringify(body)
  const type = encoded ? (encoded.headers.get('Content-Type') ?? '') : 'application/json'
  return new Promise((resolve, reject) => {
    const open = apiUrl.startsWith('https:') ? requestHttps : requestHttp
    const outgoing = open(apiUrl + path, { method, headers, signal, ca: certificate, agent }, resolve)
    if (bytes !== undefined) outgoing.setHeader('Content-Type', type)
    outgoing.on('error', reject).end(bytes)
  })
}

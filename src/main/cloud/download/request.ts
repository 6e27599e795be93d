/** One GET to a publisher or to our own service, with its redirects. */
import { type IncomingMessage, request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import { getCurrentAccessToken } from '@main/session'
import { AppError } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { isRecord, parseJson } from '@shared/json'
import { fillMainString } from '@shared/main-strings'
import { findCloudLocation, getCloudLocation, isLoopback } from '../addresses'
import { findProxyAgent } from '../proxy-agent'
import { DownloadError } from './error'

/** An absolute address, or a path of our own service such as `/api/v1/downloads/…`. */
export type DownloadAddress = string

interface RequestOptions {
  headers?: Record<string, string>
  asUser?: boolean
}

/**
 * Five redirects allow up to six requests, as the loop in `openDownload` counts from 0 to 5; a
 * sixth reply that redirects again ends in `too_many_redirects`.
 */
export const MAX_REDIRECTS = 5
const MAX_REFUSAL_BYTES = 16 * 1024

/** Resolves with a reply of status 200 or 206 that is no web page. Errors of the network pass as they are. */
export async function openDownload(
  address: DownloadAddress,
  signal: AbortSignal,
  options: RequestOptions = {},
): Promise<IncomingMessage> {
  // A path such as `/api/v1/x` has no origin of its own, so it is resolved against the API
  // address; an absolute address gets no base.
  const first = parseSafeUrl(address, address.startsWith('/') ? getCloudLocation().apiUrl : undefined)
  let url = first
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const reply = await get(url, signal, options)
    const {
      statusCode: status = 0,
      headers: { location },
    } = reply
    // A 3xx without a `location`, such as a 304, leaves the loop here too, and `acceptReply` then
    // refuses it as an `http_error`.
    if (status < 300 || status > 399 || !location) return acceptReply(reply, url)
    // The body of a redirect is never read, so its connection has to be let go before the next
    // request.
    reply.destroy()
    // `location` may be relative, so it is resolved against the address that sent it, not against
    // the first one.
    url = parseSafeUrl(location, url)
    // A download that began elsewhere may not be led to this computer, even over https; one that
    // began on loopback may stay there.
    if (isLoopback(url) && !isLoopback(first)) throw unsafeAddress(url.origin)
  }
  throw new DownloadError('too_many_redirects', `Too many redirects (>${MAX_REDIRECTS}) fetching ${first.href}`)
}

export async function readText(reply: IncomingMessage, maxBytes: number): Promise<string> {
  return (await readBytes(reply, maxBytes)).toString()
}

/** Throws when the body is longer than `maxBytes`. */
export async function readBytes(reply: IncomingMessage, maxBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of reply) {
    length += chunk.length
    // Checked before the chunk is kept; a body of exactly `maxBytes` still passes. Throwing out of
    // the `for await` also destroys the reply.
    if (length > maxBytes) throw new DownloadError('size_mismatch', 'The reply is larger than expected.')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

export function cancelled(): AppError {
  return new AppError('CANCELLED', 'The download was cancelled')
}

export function unreachable(address: DownloadAddress, cause: unknown): DownloadError {
  // A path does not parse without a base, so a missing host means our own service and selects the
  // sentence that names no server.
  const host = URL.parse(address)?.hostname
  const sentence = host
    ? fillMainString(FAILURE_SENTENCES.downloadServerUnreachable, { host })
    : FAILURE_SENTENCES.downloadCloudUnreachable
  return new DownloadError('network', sentence, { cause })
}

export function stalled(): DownloadError {
  return new DownloadError('stalled', FAILURE_SENTENCES.downloadStalled)
}

/** Not `fetch`, which cannot be told to trust the one certificate of our own service. */
async function get(url: URL, signal: AbortSignal, options: RequestOptions): Promise<IncomingMessage> {
  const isOwn = isOwnService(url)
  // Decided anew for each redirect, so a hop from our own service to another origin goes out
  // without the token.
  const accessToken = options.asUser && isOwn ? getCurrentAccessToken() : null
  // `identity` asks for uncompressed bytes, since nothing here decompresses a reply. The caller's
  // headers come last and so win over these.
  const headers = {
    'User-Agent': `Quorvel/${__APP_VERSION__}`,
    'Accept-Encoding': 'identity',
    ...(accessToken && { Authorization: `Bearer ${accessToken}` }),
    ...options.headers,
  }
  const ca = isOwn ? getCloudLocation().certificate : undefined
  const request = url.protocol === 'https:' ? requestHttps : requestHttp
  // With undefined, Node.js would use its shared global agent; `false` gives the request a fresh
  // one of its own.
  const agent = (await findProxyAgent(url)) ?? false
  return new Promise((resolve, reject) => {
    // Resolves when the headers are in, with the body still unread. An abort of `signal` after
    // that breaks off the body as well.
    request(url, { headers, signal, ca, agent }, resolve).on('error', reject).end()
  })
}

/**
 * Either hands the reply on unread or destroys it before throwing, so a refused reply holds no
 * connection.
 */
async function acceptReply(reply: IncomingMessage, url: URL): Promise<IncomingMessage> {
  const status = reply.statusCode ?? 0
  if (status !== 200 && status !== 206) {
    const explanation = isOwnService(url) ? await readExplanation(reply) : undefined
    reply.destroy()
    throw new DownloadError('http_error', `download failed: ${status}`, { status, explanation })
  }
  if (/^text\/html\b/i.test(reply.headers['content-type'] ?? '')) {
    reply.destroy()
    throw new DownloadError('web_page', FAILURE_SENTENCES.downloadIsWebPage)
  }
  return reply
}

/**
 * A body that is too long or breaks off is caught here, so that the caller still throws its
 * `http_error` with the status.
 */
async function readExplanation(reply: IncomingMessage): Promise<string | undefined> {
  const body = parseJson(await readText(reply, MAX_REFUSAL_BYTES).catch(() => ''))
  return isRecord(body) && typeof body.error === 'string' ? body.error : undefined
}

function parseSafeUrl(address: string, base?: string | URL): URL {
  const url = URL.parse(address, base?.toString())
  if (url?.protocol === 'https:' || (url?.protocol === 'http:' && isLoopback(url))) return url
  throw unsafeAddress(url?.origin ?? address)
}

function unsafeAddress(origin: string): DownloadError {
  return new DownloadError('unsafe_address', `Refusing to download from ${origin}: it is not a public https address.`)
}

/**
 * Compares whole origins, so the same host on another port does not count. While no location is
 * known, the answer is false.
 */
function isOwnService(url: URL): boolean {
  return url.origin === findCloudLocation()?.apiUrl
}

import { randomBytes, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type Duplex, Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import type { Unsubscribe } from '@shared/events'
import { DAY, SECOND } from '@shared/time/durations'
import { BRIDGE_PATH, PAGE_HOST, PAGE_ORIGIN } from '../injected/protocol'
import { sendStaticFile } from './static-files'

const COOKIE_NAME = 'shell'
const LAUNCH_PATH = '/_shell/launch/'

type RouteHandler = (request: Request) => Response | Promise<Response>

/**
 * Where a new window starts, and by which it is recognised. The answer is "no content", so the window stays empty
 * and has no step in its history until it is sent on.
 */
export function launchUrlFor(name: string): string {
  return PAGE_ORIGIN + LAUNCH_PATH + name
}

export function createSecret(): string {
  return randomBytes(24).toString('base64url')
}

/** Serves the pages under one stable origin, to our own browser alone: it gets the cookie through its pipe. */
export class PageServer {
  readonly cookie = {
    name: COOKIE_NAME,
    value: createSecret(),
    url: PAGE_ORIGIN,
    httpOnly: true,
    sameSite: 'Strict',
    // The browser drops a cookie without an end when its last window closes. This one is worthless after this run.
    expires: (Date.now() + 365 * DAY) / SECOND,
  }
  readonly #routes = new Map<string, RouteHandler>()
  readonly #server = createServer({ requestTimeout: 0 }, (request, response) => {
    this.#answer(request, response).catch((error) => {
      console.error('[Shell] a request of a page failed:', error)
      if (response.headersSent) response.destroy()
      else response.writeHead(500).end()
    })
  })

  constructor(
    private readonly applicationFolder: string,
    onBridgeRequest: (request: IncomingMessage, socket: Duplex, head: Buffer) => void,
  ) {
    this.#server.on('upgrade', (request, socket, head) => {
      const isOurPage = this.#isOurs(request) && request.headers.origin === PAGE_ORIGIN
      if (isOurPage && request.url?.split('?')[0] === BRIDGE_PATH) onBridgeRequest(request, socket, head)
      else socket.destroy()
    })
  }

  /** Returns the port. */
  async listen(): Promise<number> {
    await once(this.#server.listen(0, '127.0.0.1'), 'listening')
    return (this.#server.address() as AddressInfo).port
  }

  route(prefix: string, handler: RouteHandler): Unsubscribe {
    this.#routes.set(prefix, handler)
    return () => void this.#routes.delete(prefix)
  }

  close(): void {
    this.#server.close()
    this.#server.closeAllConnections()
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = request.url ?? ''
    if (address.startsWith(LAUNCH_PATH)) return void response.writeHead(204, { 'cache-control': 'no-store' }).end()
    if (!this.#isOurs(request)) return void response.writeHead(403).end()

    response.setHeader('x-content-type-options', 'nosniff')
    response.setHeader('cross-origin-resource-policy', 'same-origin')
    const url = new URL(address, PAGE_ORIGIN)
    const handler = [...this.#routes].find(([prefix]) => url.pathname.startsWith(prefix))?.[1]
    if (handler) await answerByRoute(handler, url, request, response)
    else await sendStaticFile(this.applicationFolder, url.pathname, response)
  }

  #isOurs({ headers }: IncomingMessage): boolean {
    const expected = Buffer.from(`${COOKIE_NAME}=${this.cookie.value}`)
    const hasCookie = (headers.cookie ?? '')
      .split('; ')
      .map((cookie) => Buffer.from(cookie))
      .some((cookie) => cookie.length === expected.length && timingSafeEqual(cookie, expected))
    return hasCookie && headers.host === PAGE_HOST && (headers.origin ?? PAGE_ORIGIN) === PAGE_ORIGIN
  }
}

/** Lets a handler in the web's own terms answer. Both bodies stream, and a page that goes away cancels them. */
async function answerByRoute(
  handler: RouteHandler,
  url: URL,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const gone = new AbortController()
  response.once('close', () => gone.abort())
  const hasBody = request.method !== 'GET' && request.method !== 'HEAD'
  const { cookie: _secret, ...headers } = request.headers
  const answer = await handler(
    new Request(url, {
      method: request.method,
      headers: headers as Record<string, string>,
      body: hasBody ? Readable.toWeb(request) : null,
      duplex: 'half',
      signal: gone.signal,
    } as RequestInit),
  )
  response.writeHead(answer.status, {
    // Routes serve people's files: none may stay in the browser's cache, or ever run as one of our pages.
    'cache-control': 'no-store',
    ...Object.fromEntries(answer.headers),
    'content-security-policy': 'sandbox',
  })
  if (!answer.body) return void response.end()
  // A player drops its request at every seek.
  await pipeline(Readable.fromWeb(answer.body as ReadableStream), response).catch(() => {})
}

import type { IncomingMessage, ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'

export type RouteHandler = (request: Request) => Response | Promise<Response>

/** Lets a handler in the web's own terms answer. Both bodies stream, and a page that goes away cancels them. */
export async function answerByRoute(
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

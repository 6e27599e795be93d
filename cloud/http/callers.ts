import type { IncomingHttpHeaders } from 'node:http'
import type { MiddlewareHandler } from 'hono'
import { cors } from 'hono/cors'
import { Refusal } from './refusal'

/** The origin of the application's pages. */
const APP_ORIGIN = 'http://app.localhost'
const OWN_HOST = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/

/** A foreign site can point its own name at this computer; the Host header gives it away. */
export const onlyOwnHost: MiddlewareHandler = async (c, next) => {
  if (!OWN_HOST.test(c.req.header('Host') ?? '')) throw new Refusal(403, 'FORBIDDEN', 'Unknown host')
  await next()
}

const appCors = cors({
  origin: APP_ORIGIN,
  allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
  exposeHeaders: ['ETag', 'Retry-After', 'X-Supabase-Api-Version'],
  maxAge: 7200,
})

/**
 * Browsers name the page behind every request that could change or read something. Programs name none.
 * A foreign page is refused outright: merely hiding the reply from it would still let its request act.
 */
function refuseForeignPage(origin: string | undefined, allowed: string): void {
  if (origin !== undefined && origin !== allowed)
    throw new Refusal(403, 'FORBIDDEN', 'This page may not call the service')
}

export const onlyApplication: MiddlewareHandler = (c, next) => {
  refuseForeignPage(c.req.header('Origin'), APP_ORIGIN)
  return appCors(c, next)
}

export const onlyOwnPages: MiddlewareHandler = async (c, next) => {
  refuseForeignPage(c.req.header('Origin'), new URL(c.req.url).origin)
  await next()
}

/** The same rules for the handshake of a WebSocket, which passes no middleware. */
export function isFromApplication({ host = '', origin = APP_ORIGIN }: IncomingHttpHeaders): boolean {
  return OWN_HOST.test(host) && origin === APP_ORIGIN
}

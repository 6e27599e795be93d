import { parseJson } from '@shared/json'
import type { MiddlewareHandler } from 'hono'

export interface SeenRequest {
  method: string
  path: string
  query: Record<string, string>
  /** Names in lower case. */
  headers: Record<string, string>
  /** The parsed body of a JSON request. */
  body: unknown
  /** Null while the reply is outstanding. */
  status: number | null
}

/** Reports each request when it arrives, and fills in its status when it is answered. */
export function observeRequests(onRequest: (request: SeenRequest) => void): MiddlewareHandler {
  return async (c, next) => {
    const isJson = c.req.header('Content-Type')?.startsWith('application/json')
    const request: SeenRequest = {
      method: c.req.method,
      path: c.req.path,
      query: c.req.query(),
      headers: c.req.header(),
      body: isJson ? parseJson(await c.req.text()) : undefined,
      status: null,
    }
    onRequest(request)
    await next()
    request.status = c.res.status
  }
}

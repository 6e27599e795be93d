import type { ApiErrorBody } from '@shared/cloud/errors'
import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** Thrown anywhere below a route, it becomes the reply. 401 signs a device out: use it for a bad token only. */
export class Refusal extends Error {
  override name = 'Refusal'

  constructor(
    readonly status: ContentfulStatusCode,
    readonly code: string,
    message: string,
    /** Further fields of the reply's body. */
    readonly details: object = {},
  ) {
    super(message)
  }
}

export const invalid = (message: string) => new Refusal(400, 'VALIDATION_ERROR', message)

/** Also the reply for what belongs to somebody else, so that an id tells a stranger nothing. */
export const notFound = (what: string) => new Refusal(404, 'NOT_FOUND', `${what} not found`)

export function errorResponse(error: Error, c: Context): Response {
  if (error instanceof Refusal)
    return c.json<ApiErrorBody>({ ...error.details, error: error.message, code: error.code }, error.status)
  console.error(`[Cloud] ${c.req.method} ${c.req.path} failed:`, error)
  return c.json<ApiErrorBody>({ error: 'Internal server error', code: 'INTERNAL' }, 500)
}

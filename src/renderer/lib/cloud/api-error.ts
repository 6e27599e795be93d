/** The one error of the cloud client. `status` is 0 when no reply came. */
export class APIError extends Error {
  override name = 'APIError'

  constructor(
    message: string,
    readonly status: number,
    /** The service's own code, or `AUTH_REQUIRED`, `NETWORK_ERROR`, `TIMEOUT`, `BAD_REPLY`, `NOT_CONFIRMED`. */
    readonly code?: string,
    readonly body?: Record<string, unknown>,
    readonly headers?: Headers,
  ) {
    super(message)
  }
}

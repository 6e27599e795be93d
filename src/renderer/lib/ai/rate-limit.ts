import { isRecord } from '@shared/json'

const DEFAULT_WAIT_SECONDS = 60

interface RateLimitReply {
  code: 'RATE_LIMIT'
  feature: string
  /** In whole seconds. */
  retryAfter: number
  message: string
}

/** Null for any other reply, also for a 429 with another code. It reads a copy, so the caller can still read the body. */
export async function parseRateLimitResponse(response: Response): Promise<RateLimitReply | null> {
  if (response.status !== 429) return null
  const body: unknown = await response
    .clone()
    .json()
    .catch(() => ({ code: 'RATE_LIMIT' }))
  if (!isRecord(body) || body.code !== 'RATE_LIMIT') return null

  const retryAfter =
    wholeSeconds(body.retryAfter) ?? wholeSeconds(Number(response.headers.get('Retry-After'))) ?? DEFAULT_WAIT_SECONDS
  const { feature, message } = body
  return {
    code: 'RATE_LIMIT',
    feature: typeof feature === 'string' ? feature : 'unknown',
    retryAfter,
    message:
      typeof message === 'string' && message.trim()
        ? message
        : `Too many requests. Please wait ${retryAfter}s and try again.`,
  }
}

function wholeSeconds(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? Math.ceil(value) : null
}

/** When a queued request that failed goes out again. */
import { CloudError } from '@main/cloud/client'
import { LONGEST_PAUSE_MS, pauseBefore } from '@main/database/retry-time'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { failureText, statusOf } from '../recordings/failures'

const MAX_RETRY_ATTEMPTS = 10
const BACKOFF_MS: readonly Milliseconds[] = [2 * SECOND, 8 * SECOND, 32 * SECOND, 120 * SECOND]

function computeNextRetryAt(attempts: number, now: number): number {
  return now + pauseBefore(attempts - 1, BACKOFF_MS)
}

/** The moment that a `Retry-After` header names, in seconds or as a date. Null when it names none to wait for. */
function parseRetryAfter(header: string | undefined, now: number): number | null {
  const text = header?.trim() ?? ''
  if (/^\d+$/.test(text)) return now + Math.min(Number(text) * SECOND, LONGEST_PAUSE_MS)
  const date = Date.parse(text)
  return date > now ? Math.min(date, now + LONGEST_PAUSE_MS) : null
}

/** After this many attempts, of which the last one ended with `error`. `retryAt` is null when there are no more. */
export function planRetry(error: unknown, attempts: number): { retryAt: number | null; text: string } {
  const [text, status] = [failureText(error), statusOf(error)]
  if (attempts >= MAX_RETRY_ATTEMPTS) {
    return { retryAt: null, text: `budget_exhausted_after_${attempts}_attempts: ${text}` }
  }
  const now = Date.now()
  const asked = error instanceof CloudError ? parseRetryAfter(error.retryAfter, now) : null
  return { retryAt: asked ?? computeNextRetryAt(attempts, now), text: status ? `${text} (status=${status})` : text }
}

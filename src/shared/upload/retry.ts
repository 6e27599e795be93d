import { delay } from '../time/delay'
import type { Milliseconds } from '../time/durations'

interface RetryOptions {
  /** One wait before each retry. */
  delaysMs: readonly Milliseconds[]
  signal?: AbortSignal
  /** By default a refusal is final, and a network failure or a server error is retried. */
  isFinal?(error: unknown): boolean
  onRetry?(error: unknown, retry: number, delayMs: Milliseconds): void
}

/** The client errors that pass: time-out, too early, too many requests. */
const PASSING_STATUSES = [408, 425, 429]

/** Whether the error carries the status of a refusal that no retry can change. */
export function isFinalRefusal(error: unknown): boolean {
  const status = (error as { status?: unknown } | null)?.status
  return typeof status === 'number' && status >= 400 && status < 500 && !PASSING_STATUSES.includes(status)
}

/** Rejects with the last error. `attempt` gets the error of the one before it. */
export async function withRetries<Result>(
  attempt: (previousError?: unknown) => Promise<Result>,
  { delaysMs, signal, isFinal = isFinalRefusal, onRetry }: RetryOptions,
): Promise<Result> {
  let previousError: unknown
  for (let retries = 0; ; retries++) {
    signal?.throwIfAborted()
    try {
      return await attempt(previousError)
    } catch (error) {
      const delayMs = delaysMs[retries]
      if (delayMs === undefined || signal?.aborted || isFinal(error)) throw error
      onRetry?.(error, retries + 1, delayMs)
      previousError = error
      await delay(delayMs, signal)
    }
  }
}

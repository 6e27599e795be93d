/*
 * Decides, without touching any storage, whether a user may retry a job and which retry count it
 * gets next.
 */
import type { PostProcessingStatus } from '@bridge/namespaces/post-processing'

export interface RetryCandidate {
  userId: string
  status: PostProcessingStatus
  retryCount: number
}

/** A cancelled job was not wanted any more, and its text is gone. */
export const RETRYABLE_STATUSES: readonly PostProcessingStatus[] = ['failed']

export function decidePostProcessingRetry(
  candidate: RetryCandidate | null,
  requestingUserId: string,
): { ok: true; nextRetryCount: number } | { ok: false; code: 'NOT_FOUND' | 'FORBIDDEN' | 'NOT_FAILED' } {
  if (!candidate) return { ok: false, code: 'NOT_FOUND' }
  if (candidate.userId !== requestingUserId) return { ok: false, code: 'FORBIDDEN' }
  if (!RETRYABLE_STATUSES.includes(candidate.status)) return { ok: false, code: 'NOT_FAILED' }
  // Cleans the stored count before adding one: 1.7 is floored to 1 and gives 2, while NaN or -3
  // gives 1.
  const count = Number.isFinite(candidate.retryCount) ? Math.max(0, Math.floor(candidate.retryCount)) : 0
  return { ok: true, nextRetryCount: count + 1 }
}

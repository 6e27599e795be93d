import { APIError } from '@renderer/lib/cloud/api-error'
import { LocalItemInCloudRequestError } from '@renderer/lib/cloud/may-leave'
import { desktop } from '@renderer/lib/desktop'
import { errorCode, errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'
import { isFinalRefusal } from '@shared/upload/retry'
import type { UploadQueueItem } from '../queue-item'
import { FILES_GONE, MEETING_GONE } from './pass'

/** The wait after each failed pass. One more failure ends the upload, until the person tries again. */
const WAITS_MS = [30 * SECOND, 2 * MINUTE, 10 * MINUTE, 30 * MINUTE]
/** A service that can't be reached is asked again with one small request. */
export const UNREACHABLE_WAIT_MS = 20 * SECOND
const PRIVATE_WAIT_MS = 5 * MINUTE

/** What becomes of an upload whose pass ended with this error. */
export async function rowAfterFailure(row: UploadQueueItem, error: unknown): Promise<Partial<UploadQueueItem>> {
  const code = errorCode(error)
  if (code === FILES_GONE && (await wasDiscarded(row.sessionId))) return { status: 'completed', progress: 100 }
  const message = errorMessage(error)
  if (code === FILES_GONE || code === MEETING_GONE) return { status: 'failed', error: message }
  // A meeting's video goes on once the person raises the level of the meeting again.
  if (error instanceof LocalItemInCloudRequestError) {
    const nextAttemptAt = Date.now() + PRIVATE_WAIT_MS
    return { status: 'pending', error: FAILURE_SENTENCES.recordingPrivate, nextAttemptAt }
  }
  if (isOutage(error)) {
    const waitMs = Math.max(UNREACHABLE_WAIT_MS, retryAfterMs(error))
    return { status: 'pending', error: message, nextAttemptAt: Date.now() + waitMs }
  }

  const retryCount = row.retryCount + 1
  const waitMs = WAITS_MS[row.retryCount]
  if (waitMs === undefined) return { status: 'failed', error: message, retryCount }
  return { status: 'pending', error: message, retryCount, nextAttemptAt: Date.now() + waitMs }
}

/** Not the recording's fault: an evening without a network must not use up its attempts. */
export function isOutage(error: unknown): boolean {
  return error instanceof APIError && (error.code === 'AUTH_REQUIRED' || !isFinalRefusal(error))
}

function retryAfterMs(error: unknown): Milliseconds {
  const stated = error instanceof APIError && error.headers?.get('Retry-After')
  if (!stated) return 0
  const ms = Number(stated) * SECOND || Date.parse(stated) - Date.now()
  return Math.min(ms || 0, 30 * MINUTE)
}

async function wasDiscarded(sessionId: string): Promise<boolean> {
  const session = await desktop.recorder.getSession(sessionId).catch(() => null)
  return session?.status === 'discarded'
}

/** Nothing of a live session that the person discarded may reach the cloud afterwards. */

import { desktop, isUnserved } from '@renderer/lib/desktop'
import { AppError } from '@shared/errors'
import { isRecord, parseJson } from '@shared/json'

const SESSION_DISCARDED = 'SESSION_DISCARDED'
const GONE = 410

export class LiveSessionDiscardedError extends AppError {
  override name = 'LiveSessionDiscardedError'
  /** That of the cloud's own refusal, so that nobody retries. */
  readonly status = GONE

  constructor(
    readonly sessionId: string,
    where: string,
  ) {
    super(SESSION_DISCARDED, `Session ${sessionId} was discarded on this computer; refusing ${where}`)
  }
}

/** Rejects when the list cannot be read: the caller then sends nothing now. */
export async function isLiveSessionDiscardedOnDevice(sessionId: string): Promise<boolean> {
  try {
    return await desktop.liveDiscard.isDiscarded(sessionId)
  } catch (error) {
    if (isUnserved(error)) return false
    throw error
  }
}

export async function assertLiveSessionNotDiscarded(
  sessionId: string | null | undefined,
  where: string,
): Promise<void> {
  if (!sessionId || !(await isLiveSessionDiscardedOnDevice(sessionId))) return
  console.warn('[LiveSessionDiscard] refused', where, sessionId)
  throw new LiveSessionDiscardedError(sessionId, where)
}

export function isSessionDiscardedResponse(status: number, bodyText: string): boolean {
  const body = parseJson(bodyText)
  return status === GONE && isRecord(body) && [body.code, body.error].includes(SESSION_DISCARDED)
}

/** The cloud's refusal also confirms the discard. Returns the error for the caller to throw. */
export async function serverRefusedDiscardedSession(
  sessionId: string,
  where: string,
): Promise<LiveSessionDiscardedError> {
  console.warn('[LiveSessionDiscard] server refused', where, sessionId)
  await desktop.liveDiscard.markConfirmed(sessionId).catch((error: unknown) => {
    console.warn('[LiveSessionDiscard] markConfirmed failed:', error)
  })
  return new LiveSessionDiscardedError(sessionId, where)
}

/** Tells the cloud to drop a live session that the person discarded, however many launches that takes. */

import { fetchWithAuthRaw, READ_TIMEOUT_MS } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop, launchValues, logFailure } from '@renderer/lib/desktop'
import { withLock } from '@renderer/lib/locks'
import { deleteBackupsForSession } from '@renderer/lib/recovery/backups/changes'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { errorMessage } from '@shared/errors'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { withRetries } from '@shared/upload/retry'

/** Twice as long as Undo is offered. */
export const UNDO_MARGIN_MS = 10 * SECOND
const DISCARD_BACKOFF_MS = [SECOND, 4 * SECOND]
/** A 404 settles nothing: the session may belong to another account on this computer. */
const SETTLED_STATUS_CODES = [410]

interface DiscardOptions {
  /** Returns the HTTP status. */
  post?(sessionId: string): Promise<number>
  backoffMs?: Milliseconds[]
}

interface FlushOptions extends DiscardOptions {
  now?: number
  forget?(sessionId: string): Promise<void>
}

/** Undo. A discard that the cloud has confirmed stays. */
export function cancelLiveDiscard(sessionId: string): Promise<void> {
  return desktop.liveDiscard.cancel(sessionId)
}

export async function performLiveSessionDiscard(
  sessionId: string,
  { post = postDiscard, backoffMs = DISCARD_BACKOFF_MS }: DiscardOptions = {},
): Promise<'confirmed' | 'kept'> {
  const attempt = async () => {
    const status = await post(sessionId)
    const isSettled = (status >= 200 && status < 300) || SETTLED_STATUS_CODES.includes(status)
    if (!isSettled) throw Object.assign(new Error(`HTTP ${status}`), { status })
  }
  try {
    await withRetries(attempt, { delaysMs: [backoffMs[0] ?? 0, backoffMs[1] ?? 0] })
  } catch (error) {
    console.warn(
      '[LiveSessionDiscard] Discard POST not answered (kept for the next try):',
      sessionId,
      errorMessage(error),
    )
    return 'kept'
  }
  await desktop.liveDiscard
    .markConfirmed(sessionId)
    .catch(logFailure('[LiveSessionDiscard] markConfirmed failed (the next flush re-posts):'))
  return 'confirmed'
}

let runningFlush: Promise<void> | null = null

/** Posts every discard that can no longer be undone. One flush runs at a time, among all windows. */
export function flushPendingLiveDiscards(options: FlushOptions = {}): Promise<void> {
  runningFlush ??= withLock('live-discards', () => flush(options)).finally(() => {
    runningFlush = null
  })
  return runningFlush
}

/** Deletes this computer's copies. A step that fails does not stop the next. */
export async function forgetDiscardedSession(sessionId: string): Promise<void> {
  const logged = (step: string) => logFailure(`[LiveSessionDiscard] ${step} failed:`)
  await desktop.audio.discardBySession(sessionId).catch(logged('discardBySession'))
  await desktop.transcript.discardTurns(sessionId).catch(logged('discardTurns'))
  await deleteBackupsForSession(sessionId, getCurrentUserId()).catch(logged('deleteBackupsForSession'))
}

async function flush(options: FlushOptions): Promise<void> {
  const { now = Date.now(), forget = forgetUnlessUndoWasCutShort } = options
  // The start of the application, not of this page: a new window must not cut another's Undo short.
  const { startedAt } = launchValues
  const lists = await Promise.all([
    desktop.liveDiscard.unconfirmed(Math.max(startedAt, now - UNDO_MARGIN_MS)),
    desktop.liveDiscard.unconfirmed(startedAt),
  ]).catch(logFailure('[LiveSessionDiscard] could not list pending discards:'))
  const [due = [], ofEarlierRuns = []] = lists ?? []
  for (const sessionId of due) {
    if (ofEarlierRuns.includes(sessionId)) await forget(sessionId)
    await performLiveSessionDiscard(sessionId, options)
  }
}

/** A WAV whose window closed while Undo was still offered keeps its mark, and recovery offers it again. */
async function forgetUnlessUndoWasCutShort(sessionId: string): Promise<void> {
  const wavs = await desktop.audio.scanOrphans().catch(logFailure('[LiveSessionDiscard] scanOrphans failed:'))
  const mayForget = wavs?.every((wav) => wav.sessionId !== sessionId || !wav.isDiscardPending)
  if (mayForget) await forgetDiscardedSession(sessionId)
}

async function postDiscard(sessionId: string): Promise<number> {
  const request = { method: 'POST', body: '{}', signal: AbortSignal.timeout(READ_TIMEOUT_MS) }
  return (await fetchWithAuthRaw(apiPath`/streaming/session/${sessionId}/discard`, request)).status
}

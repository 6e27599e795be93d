/** The rows of the recovery banner. */
import type { SaveQueueRow } from '@bridge/namespaces/save-queue'
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import { desktop } from '@renderer/lib/desktop'
import type { PendingUpload } from '@renderer/lib/recovery/backups/entry'
import { wasGivenUpHere } from '@renderer/lib/recovery/current-sessions'
import { scanRecoverables } from '@renderer/lib/recovery/scan'
import { isLiveSessionDiscardedOnDevice } from '@renderer/lib/upload/discard-guard'
import { forgetDiscardedSession } from '@renderer/lib/upload/live-discard'
import { SECOND, type Seconds } from '@shared/time/durations'

/**
 * A recording that was just stopped, and whose save has not begun yet, is not lost. One that is older than this page was
 * cut off with the page before it.
 */
export const COMPLETED_WAV_GRACE_MS = 90 * SECOND

type Source =
  { kind: 'wav'; wav: OrphanWav } | { kind: 'backup'; backup: PendingUpload } | { kind: 'save'; save: SaveQueueRow }

export type Recoverable = Source & {
  /** The id of its sound's session, or of its save. */
  id: string
  title: string | null
  createdAt: number
  durationSec?: Seconds
}

/** Newest first. `rescanAt` is when a fresh WAV that was left out comes of age. */
export async function listRecoverables(now = Date.now()): Promise<{ rows: Recoverable[]; rescanAt: number | null }> {
  const [{ saves, wavs, backups }, recording] = await Promise.all([scanRecoverables(now), desktop.recording.getState()])
  const rows: Recoverable[] = []
  const graceEnds: number[] = []
  for (const wav of wavs) {
    const { sessionId: id, state, isDiscardPending, estimatedDurationSec: durationSec } = wav
    const createdAt = Date.parse(wav.createdAt)
    const graceEnd = createdAt < performance.timeOrigin ? 0 : createdAt + COMPLETED_WAV_GRACE_MS
    if (state === 'completed' && !isDiscardPending && !wasGivenUpHere(id) && now <= graceEnd) graceEnds.push(graceEnd)
    else if (isDiscardPending || !(await forgetIfDiscarded(id))) {
      rows.push({ kind: 'wav', wav, id, title: await readTitle(id), createdAt, durationSec })
    }
  }
  for (const backup of backups) {
    const { sessionId: id, createdAt } = backup
    if (!(await forgetIfDiscarded(id))) rows.push({ kind: 'backup', backup, id, title: await readTitle(id), createdAt })
  }
  // A long meeting has its row while another window still records it.
  for (const save of saves.filter(({ id }) => id !== recording.meetingSessionId)) {
    rows.push({ kind: 'save', save, id: save.id, title: save.title, createdAt: save.created_at })
  }
  return {
    rows: rows.sort((a, b) => b.createdAt - a.createdAt),
    rescanAt: graceEnds.length > 0 ? Math.min(...graceEnds) + 1 : null,
  }
}

async function forgetIfDiscarded(sessionId: string): Promise<boolean> {
  if (!(await isLiveSessionDiscardedOnDevice(sessionId))) return false
  console.info('[RecoveryBanner] orphan WAV for discarded session, deleting:', sessionId)
  await forgetDiscardedSession(sessionId)
  return true
}

async function readTitle(sessionId: string): Promise<string | null> {
  return (await desktop.meeting.getRecoverContext(sessionId).catch(() => null))?.title ?? null
}

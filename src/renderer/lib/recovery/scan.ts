import type { SaveQueueRow } from '@bridge/namespaces/save-queue'
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import { desktop } from '@renderer/lib/desktop'
import type { PendingUpload } from '@renderer/lib/recovery/backups/entry'
import { getExistingBackupBlobIds, listUnsent } from '@renderer/lib/recovery/backups/find'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { DAY } from '@shared/time/durations'
import { collectSaveQueueClaims, isInUse, shouldCountOrphanWav, shouldCountSaveQueueRow } from './recoverable-shapes'

/** An older row points at sound that has long been cleared away. */
const STALE_SAVE_QUEUE_POINTER_MAX_AGE_MS = 60 * DAY

export interface Recoverables {
  saves: SaveQueueRow[]
  wavs: OrphanWav[]
  backups: PendingUpload[]
}

/**
 * The recordings of the signed-in user that wait to be brought back. Each is listed once: by its save row, or else by
 * its WAV, or else by its backup. Rejects when that cannot be determined.
 */
export async function scanRecoverables(now = Date.now()): Promise<Recoverables> {
  const [allRows, wavs, backups] = await Promise.all([
    desktop.saveQueue.getAllNonComplete(),
    desktop.audio.scanOrphans(),
    listBackupsWithSound(),
  ])
  const rows = allRows.filter(({ created_at }) => now - created_at <= STALE_SAVE_QUEUE_POINTER_MAX_AGE_MS)
  const claims = collectSaveQueueClaims(rows)
  const claim = ({ sessionId }: { sessionId: string }) =>
    !claims.sessionIds.has(sessionId) && claims.sessionIds.add(sessionId)
  return {
    saves: rows.filter(shouldCountSaveQueueRow),
    wavs: wavs.filter(shouldCountOrphanWav).filter(claim),
    backups: backups.filter(({ id, sessionId }) => !claims.backupIds.has(id) && !isInUse(sessionId)).filter(claim),
  }
}

export async function scanRecoverableCount(now = Date.now()): Promise<number> {
  const { saves, wavs, backups } = await scanRecoverables(now)
  return saves.length + wavs.length + backups.length
}

async function listBackupsWithSound(): Promise<PendingUpload[]> {
  const backups = await listUnsent(getCurrentUserId())
  const storedIds = await getExistingBackupBlobIds()
  return backups.filter(({ id, sizeBytes }) => sizeBytes > 0 && (storedIds?.has(id) ?? true))
}

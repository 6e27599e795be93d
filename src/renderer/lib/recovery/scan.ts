import { desktop } from '@renderer/lib/desktop'
import type { PendingUpload } from '@renderer/lib/recovery/backups/entry'
import { getExistingBackupBlobIds, listUnsent } from '@renderer/lib/recovery/backups/find'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { DAY } from '@shared/time/durations'
import { collectSaveQueueClaims, isInUse, shouldCountOrphanWav, shouldCountSaveQueueRow } from './recoverable-shapes'

/** An older row points at sound that has long been cleared away. */
const STALE_SAVE_QUEUE_POINTER_MAX_AGE_MS = 60 * DAY

/**
 * How many recordings of the signed-in user wait to be brought back. A save row, a WAV and a backup of the same
 * recording count once. Rejects when that cannot be determined.
 */
export async function scanRecoverableCount(now = Date.now()): Promise<number> {
  const [allRows, wavs, backups] = await Promise.all([
    desktop.saveQueue.getAllNonComplete(),
    desktop.audio.scanOrphans(),
    listBackupsWithSound(),
  ])
  const rows = allRows.filter(({ created_at }) => now - created_at <= STALE_SAVE_QUEUE_POINTER_MAX_AGE_MS)
  const claims = collectSaveQueueClaims(rows)
  const sounds = [
    ...wavs.filter(shouldCountOrphanWav),
    ...backups.filter(({ id, sessionId }) => !claims.backupIds.has(id) && !isInUse(sessionId)),
  ]
  const unclaimed = new Set(sounds.map(({ sessionId }) => sessionId).filter((id) => !claims.sessionIds.has(id)))
  return rows.filter(shouldCountSaveQueueRow).length + unclaimed.size
}

async function listBackupsWithSound(): Promise<PendingUpload[]> {
  const backups = await listUnsent(getCurrentUserId())
  const storedIds = await getExistingBackupBlobIds()
  return backups.filter(({ id, sizeBytes }) => sizeBytes > 0 && (storedIds?.has(id) ?? true))
}

import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { DAY } from '@shared/time/durations'
import { collectSaveQueueClaims, shouldCountOrphanWav, shouldCountSaveQueueRow } from './recoverable-shapes'

/** An older row points at sound that has long been cleared away. */
const STALE_SAVE_QUEUE_POINTER_MAX_AGE_MS = 60 * DAY

/** How many recordings of the signed-in user wait to be brought back. Rejects when that cannot be determined. */
export async function scanRecoverableCount(now = Date.now()): Promise<number> {
  const [allRows, wavs] = await Promise.all([desktop.saveQueue.getAllNonComplete(), scanOrphanWavs()])
  const rows = allRows.filter(({ created_at }) => now - created_at <= STALE_SAVE_QUEUE_POINTER_MAX_AGE_MS)
  const { sessionIds } = collectSaveQueueClaims(rows)
  const unclaimed = wavs.filter(({ sessionId }) => !sessionIds.has(sessionId))
  return rows.filter(shouldCountSaveQueueRow).length + unclaimed.filter(shouldCountOrphanWav).length
}

function scanOrphanWavs(): Promise<OrphanWav[]> {
  return desktop.audio.scanOrphans().catch((error) => (isUnserved(error) ? [] : Promise.reject(error)))
}

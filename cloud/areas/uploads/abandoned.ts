import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import type { Store } from '@cloud/store/store'
import { DAY } from '@shared/time/durations'

/** How long an upload that was cancelled or cut short can go on from the parts that have arrived. */
const KEPT_MS = 7 * DAY

/** Otherwise those parts would stay for ever. An upload that goes on after all sends them again. Never rejects. */
export async function removeAbandonedParts(store: Store, storage: ObjectStorage): Promise<void> {
  try {
    const sql = `SELECT upload_id AS id FROM media WHERE upload_id IS NOT NULL AND status IN ('uploading', 'failed')`
    for (const { id } of store.all<{ id: string }>(sql)) {
      const changedAt = await storage.lastChangeOf(id)
      if (changedAt !== null && store.now() - changedAt > KEPT_MS) await storage.removeUpload(id)
    }
  } catch (error) {
    console.warn('[Cloud] an abandoned upload still has its parts:', error)
  }
}

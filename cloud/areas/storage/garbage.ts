import type { Store } from '@cloud/store/store'
import { DAY } from '@shared/time/durations'
import type { ObjectStorage } from './object-storage'

/** How long an upload that was cancelled or cut short can go on from the parts that have arrived. */
const KEPT_MS = 7 * DAY

/** Deletes the files of rows that are gone. Never rejects: what is left is tried again the next time. */
export async function removeGarbage(store: Store, storage: ObjectStorage): Promise<void> {
  try {
    const sql = 'SELECT object_key AS key, upload_id AS uploadId FROM storage_garbage'
    for (const { key, uploadId } of store.all<{ key: string | null; uploadId: string | null }>(sql)) {
      if (uploadId) await storage.removeUpload(uploadId)
      if (key) await storage.remove(key)
      store.run('DELETE FROM storage_garbage WHERE object_key IS ? AND upload_id IS ?', key, uploadId)
    }
  } catch (error) {
    console.warn('[Cloud] a deleted recording still has files:', error)
  }
}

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

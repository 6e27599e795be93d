import type { Store } from '@cloud/store/store'
import { DAY } from '@shared/time/durations'
import type { ObjectStorage } from './object-storage'

/** How long an upload that was cancelled or cut short can go on from the parts that have arrived. */
const KEPT_MS = 7 * DAY

/** Deletes the files of rows that are gone. Never rejects: what is left is tried again the next time. */
export function removeGarbage(store: Store, storage: ObjectStorage): Promise<void> {
  const sql = 'SELECT object_key AS key, upload_id AS uploadId FROM storage_garbage'
  return forEachRow<{ key: string | null; uploadId: string | null }>(store, sql, async ({ key, uploadId }) => {
    if (uploadId) await storage.removeUpload(uploadId)
    if (key) await storage.remove(key)
    store.run('DELETE FROM storage_garbage WHERE object_key IS ? AND upload_id IS ?', key, uploadId)
  })
}

/** From now on, until the returned function is called: the service may run for months. */
export function keepRemovingAbandonedParts(store: Store, storage: ObjectStorage): () => void {
  const remove = () => void removeAbandonedParts(store, storage)
  remove()
  const timer = setInterval(remove, DAY).unref()
  return () => clearInterval(timer)
}

/** Otherwise those parts would stay for ever. An upload that goes on after all sends them again. Never rejects. */
function removeAbandonedParts(store: Store, storage: ObjectStorage): Promise<void> {
  const sql = `SELECT upload_id AS id FROM media WHERE upload_id IS NOT NULL AND status IN ('uploading', 'failed')`
  return forEachRow<{ id: string }>(store, sql, async ({ id }) => {
    const changedAt = await storage.lastChangeOf(id)
    if (changedAt !== null && store.now() - changedAt > KEPT_MS) await storage.removeUpload(id)
  })
}

/** A file that cannot be deleted keeps no other one. */
async function forEachRow<Row>(store: Store, sql: string, remove: (row: Row) => Promise<void>): Promise<void> {
  const warn = (error: unknown) => console.warn('[Cloud] a deleted recording or upload still has files:', error)
  try {
    for (const row of store.all<Row>(sql)) await remove(row).catch(warn)
  } catch (error) {
    warn(error)
  }
}

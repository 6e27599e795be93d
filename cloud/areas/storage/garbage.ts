import type { Store } from '@cloud/store/store'
import type { ObjectStorage } from './object-storage'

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

/*
 * Stores folders in SQLite for their owners, with soft deletes for changes made here and a single
 * transaction for a pull. Both ways of writing meet in `upsertFolder`, but a pull first drops the
 * folders whose local changes have not gone up.
 */
import type { UserId } from '@shared/ids'
import { type Db, selectAll, transaction } from '../statements'
import { withoutUnsentChanges } from './outbound-operations'
import {
  isRemoved,
  type OfflineFirstInput,
  type Pulled,
  removeOwned,
  requireValues,
  softDeleteOwned,
  upsertOwned,
} from './owned-rows'

interface FolderInput extends OfflineFirstInput {
  name?: string
  color?: string | null
}

export function upsertFolder(db: Db, input: FolderInput): boolean {
  const { id, user_id, name = '', color = null } = input
  requireValues('cached-folder-store: upsertFolder', { id, user_id })
  return upsertOwned(db, 'cached_folders', input, { name, color })
}

export function softDeleteFolder(db: Db, userId: UserId, id: string): boolean {
  return softDeleteOwned(db, 'cached_folders', userId, id)
}

export function applyPulledFolders(db: Db, userId: UserId, folders: Pulled<FolderInput>[]): void {
  requireValues('cached-folder-store: applyPulledFolders', { userId })
  transaction(db, () => {
    // The user of the pull replaces any `user_id` in the item. A folder that comes without
    // `synced_at` gets the present time, as its arrival shows that the cloud has it.
    for (const folder of withoutUnsentChanges(db, userId, 'folder', folders)) {
      if (isRemoved(folder)) removeOwned(db, 'cached_folders', userId, folder.id)
      else upsertFolder(db, { ...folder, user_id: userId, synced_at: folder.synced_at ?? Date.now() })
    }
  })
}

export function listFolders(db: Db, userId: UserId): Required<FolderInput>[] {
  return selectAll(db, 'SELECT * FROM cached_folders WHERE user_id = ? AND deleted = 0 ORDER BY name', userId)
}

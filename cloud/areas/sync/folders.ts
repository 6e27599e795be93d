/*
 * Reads, saves and deletes the folder rows of one user. Times go in as text and come out as
 * milliseconds.
 */
import type { Store } from '@cloud/store/store'
import type { SyncedFolder } from '@shared/cloud/synced-changes'

/**
 * The times as the table holds them, as text. There is no synced_at among the selected columns: it
 * is filled in from the store's clock.
 */
type Row = Omit<SyncedFolder, 'created_at' | 'updated_at' | 'synced_at'> & { created_at: string; updated_at: string }

/** `ids` is a JSON list. */
export function listSyncedFolders(store: Store, userId: string, ids: string): SyncedFolder[] {
  // json_each turns the one bound list into rows, so the statement is the same for any number of
  // ids, and '[]' finds nothing.
  const sql = `
    SELECT id, id AS server_id, name, color, created_at, updated_at
    FROM folders WHERE user_id = ? AND id IN (SELECT value FROM json_each(?))`
  return store.all<Row>(sql, userId, ids).map((row) => ({
    ...row,
    created_at: Date.parse(row.created_at),
    updated_at: Date.parse(row.updated_at),
    synced_at: store.now(),
  }))
}

/**
 * Creates the folder or overwrites it. An existing one keeps its created_at, which the update
 * leaves out.
 */
export function saveSyncedFolder(
  store: Store,
  userId: string,
  folder: Pick<SyncedFolder, 'id' | 'name' | 'color'> & { createdAt: string; updatedAt: string },
): void {
  store.run(
    `INSERT INTO folders (id, user_id, name, color, created_at, updated_at)
     VALUES (:id, :userId, :name, :color, :createdAt, :updatedAt)
     ON CONFLICT (id) DO UPDATE SET name = :name, color = :color, updated_at = :updatedAt`,
    { ...folder, userId },
  )
}

export function deleteFolder(store: Store, userId: string, id: string): void {
  store.run('DELETE FROM folders WHERE user_id = ? AND id = ?', userId, id)
}

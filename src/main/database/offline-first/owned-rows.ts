/**
 * What chats, prompts and folders share: they change here at once and reach the cloud later. Their writers open no
 * transaction, so that a caller can store a change and its outbound operation in one.
 */
import type { UserId } from '@shared/ids'
import { type Columns, insertRow, replacing, updateRows } from '../rows'
import { type Db, execute } from '../statements'

type Table = 'cached_ai_chat_sessions' | 'cached_prompts' | 'cached_folders'

export interface OfflineFirstInput {
  id: string
  user_id: UserId
  server_id?: string | null
  created_at?: number
  updated_at?: number
  synced_at?: number | null
}

/** What was deleted in the cloud. */
export interface Removed {
  id: string
  deleted: true
}

/** A pull names no owner: it is the user it was made for. */
export type Pulled<Input> = Omit<Input, 'user_id'> | Removed

/** Keeps what the cloud said before unless the input brings something newer, and undoes a soft delete. */
export const KEEP_SYNC_MARKS_AND_REVIVE = `
  server_id = coalesce(excluded.server_id, server_id), synced_at = coalesce(excluded.synced_at, synced_at),
  deleted = 0, deleted_at = NULL`

/** A row of that id which belongs to somebody else stays as it is. Returns whether it wrote. */
export function upsertOwned(db: Db, table: Table, input: OfflineFirstInput, content: Columns): boolean {
  const now = Date.now()
  const { id, user_id, server_id, synced_at, created_at = now, updated_at = now } = input
  return insertRow(
    db,
    table,
    { id, user_id, server_id, synced_at, created_at, updated_at, ...content },
    `(id) ${replacing('updated_at', ...Object.keys(content))}, ${KEEP_SYNC_MARKS_AND_REVIVE}
     WHERE user_id = excluded.user_id`,
  )
}

export function softDeleteOwned(db: Db, table: Table, userId: UserId, id: string): boolean {
  const changes = { deleted: 1, deleted_at: Date.now() }
  return updateRows(db, table, changes, 'id = ? AND user_id = ? AND deleted = 0', id, userId) > 0
}

/** For good: nothing is left to tell the cloud. */
export function removeOwned(db: Db, table: Table, userId: UserId, id: string): void {
  execute(db, `DELETE FROM ${table} WHERE id = ? AND user_id = ?`, id, userId)
}

export function isRemoved(pulled: { id: string }): pulled is Removed {
  return 'deleted' in pulled
}

export function requireValues(caller: string, values: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(values)) {
    if (!value) throw new Error(`${caller} requires ${name}`)
  }
}

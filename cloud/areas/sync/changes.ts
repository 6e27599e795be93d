/*
 * Takes in changes that a person's devices push and lists what has changed since a given moment,
 * for chats, their messages, prompts and folders. `TABLES` gives these the same list, save and
 * delete, so that `applyOperation` and `listChanges` work alike for each. A pushed change is
 * compared with the last known one, and an older one is answered with the stored value instead of
 * being saved. Times are milliseconds in the comparison and ISO text when saved; for rows that are
 * gone, the time comes from `synced_changes`.
 */
import { deleteChatSession } from '@cloud/areas/chat/chat-sessions'
import * as chats from '@cloud/areas/chat/synced-chats'
import * as prompts from '@cloud/areas/prompts/synced-prompts'
import { invalid, Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { PushResult, SyncedEntity, SyncedFolder, SyncedRow, SyncOperation } from '@shared/cloud/synced-changes'
import * as z from 'zod'

/** When the person made the change, as ISO text. */
interface Times {
  createdAt: string
  updatedAt: string
}

interface SyncedTable {
  /**
   * Is put into SQL as plain text, so it must stay a fixed name and not come from a request.
   */
  table: string
  /** `ids` is a JSON list. */
  list(store: Store, userId: string, ids: string): SyncedRow[]
  /** Returns false for what belongs to something that is still to come. */
  save(store: Store, userId: string, id: string, payload: unknown, times: Times): unknown
  delete(store: Store, userId: string, id: string): void
}

const words = z.string().default('')

const chat = z.object({ title: words, model: words, transcript_id: z.string().nullable().default(null) })
const message = z.object({
  session_id: z.string().min(1),
  role: z.enum(['user', 'assistant', 'system']),
  content: z.string(),
})
const prompt = z.object({
  title: words,
  body: words,
  tags: z.array(z.string()).default([]),
  is_favorite: z.boolean().default(false),
})
const folder = z.object({ name: words, color: z.string().nullable().default(null) })
/**
 * 8.64e15 milliseconds is the furthest a JavaScript `Date` reaches; above it, `toISOString` in
 * `isoOf` would throw.
 */
const created = z.object({ created_at: z.number().min(0).max(8.64e15).optional() })

type Row = Omit<SyncedFolder, 'created_at' | 'updated_at' | 'synced_at'> & { created_at: string; updated_at: string }

const TABLES: Record<SyncedEntity, SyncedTable> = {
  ai_chat_session: {
    table: 'chat_sessions',
    list: chats.listSyncedChats,
    save: (store, userId, id, payload, times) =>
      chats.saveSyncedChat(store, userId, { id, ...read(chat, payload), ...times }),
    delete: deleteChatSession,
  },
  ai_chat_message: {
    table: 'chat_messages',
    list: chats.listSyncedMessages,
    save: (store, userId, id, payload, times) =>
      chats.saveSyncedMessage(store, userId, { id, ...read(message, payload), ...times }),
    delete: chats.deleteChatMessage,
  },
  prompt: {
    table: 'prompts',
    list: prompts.listSyncedPrompts,
    save: (store, userId, id, payload, times) =>
      prompts.saveSyncedPrompt(store, userId, { id, ...read(prompt, payload), ...times }),
    delete: prompts.deletePrompt,
  },
  folder: {
    table: 'folders',
    list: listSyncedFolders,
    save: (store, userId, id, payload, times) =>
      saveSyncedFolder(store, userId, { id, ...read(folder, payload), ...times }),
    delete: deleteFolder,
  },
}

/** Null for what cannot be applied yet: it is to be sent again. */
export function applyOperation(store: Store, userId: string, operation: SyncOperation): PushResult | null {
  const { opId, entityType, entityId: id, opType, payload } = operation
  const { table, list, save, delete: remove } = TABLES[entityType]
  const now = store.now()
  // A device whose clock runs ahead would otherwise win over later changes for as long as it is
  // ahead. If it says 5000 and it is now 1000, the change counts as made at 1000.
  const changedAt = Math.min(operation.changedAt, now)
  // What the list does not return counts as deleted, whether it was removed, never existed or, as
  // with folders, belongs to another user.
  const find = (): SyncedRow => list(store, userId, JSON.stringify([id]))[0] ?? { id, deleted: true }

  const stored = find()
  // If the stored change is from 900, one pushed for 800 at 1000 is a conflict and gets the stored
  // row back. One pushed for 900 goes through, as equal times do not block.
  const lastChange = lastChangeOf(store, userId, entityType, stored)
  // One that lies ahead was stored before the clock was set back.
  if (lastChange > changedAt && lastChange <= now) return { opId, status: 'conflict', value: stored }
  if (opType === 'delete') {
    remove(store, userId, id)
    return { opId, status: 'ok', value: { id, deleted: true } }
  }
  // The user's own list does not have this id but the table does, so the row is not theirs to
  // change. Without this check, the upsert in `saveSyncedFolder`, which matches by id alone, would
  // overwrite it.
  if ('deleted' in stored && store.get(`SELECT 1 FROM ${table} WHERE id = ?`, id)) {
    throw new Refusal(409, 'ID_TAKEN', 'This id belongs to something else')
  }
  const { created_at = changedAt } = read(created, payload)
  // Nothing is created after its own change: with a creation time of 700 and a change at 650, both
  // become 650. Without a creation time, the time of the change is used.
  const times = { createdAt: isoOf(Math.min(created_at, changedAt)), updatedAt: isoOf(changedAt) }
  // Only an exact false means that the parent is absent; a save that returns nothing, like that of
  // folders, has worked.
  if (save(store, userId, id, payload, times) === false) return findDeletedParent(store, userId, operation)
  // Read again, so that the device gets the row as it is now stored.
  return { opId, status: 'ok', value: find() }
}

/** Since then, and at that very moment. */
export function listChanges(store: Store, userId: string, entity: SyncedEntity, since: number): SyncedRow[] {
  const sql = 'SELECT id FROM synced_changes WHERE user_id = ? AND entity = ? AND changed_at >= ?'
  const ids = store.all<{ id: string }>(sql, userId, entity, since).map(({ id }) => id)
  const rows = TABLES[entity].list(store, userId, JSON.stringify(ids))
  const present = new Set(rows.map(({ id }) => id))
  // An id that changed but is no longer listed was deleted. If a, b and c changed and the list
  // returns a and c, then b is reported as deleted.
  return [...rows, ...ids.filter((id) => !present.has(id)).map((id) => ({ id, deleted: true as const }))]
}

/** The clock that `synced_changes` is written with. */
export function readClock(store: Store): number {
  // `unixepoch('subsec')` gives seconds with a fraction, so 12.345 becomes 12345.
  return store.one<{ now: number }>("SELECT CAST(unixepoch('subsec') * 1000 AS INTEGER) AS now").now
}

/** Of a deleted row, when that was. */
function lastChangeOf(store: Store, userId: string, entity: SyncedEntity, row: SyncedRow): number {
  if ('updated_at' in row) return row.updated_at
  if (!('deleted' in row)) return row.created_at
  const sql = 'SELECT changed_at AS at FROM synced_changes WHERE user_id = ? AND entity = ? AND id = ?'
  // No entry gives 0, which is earlier than any real change, so a new id does not run into a
  // conflict.
  return store.get<{ at: number }>(sql, userId, entity, row.id)?.at ?? 0
}

/** A message goes with its chat. */
function findDeletedParent(store: Store, userId: string, { opId, entityId, payload }: SyncOperation) {
  // The payload is read as a message, so no other entity's save may return false. If a change is
  // known for the absent chat, it was deleted and the message is reported as deleted too; if none
  // is known, the chat may still come, and null asks for another try.
  const chat = { id: read(message, payload).session_id, deleted: true } as const
  if (lastChangeOf(store, userId, 'ai_chat_session', chat) === 0) return null
  return { opId, status: 'conflict', value: { id: entityId, deleted: true } } as const
}

function read<Payload>(schema: z.ZodType<Payload>, payload: unknown): Payload {
  const result = schema.safeParse(payload)
  if (!result.success) throw invalid(`payload ${result.error.issues[0]?.path.join('.')} is not valid`)
  return result.data
}

function isoOf(ms: number): string {
  return new Date(ms).toISOString()
}

/** `ids` is a JSON list. */
function listSyncedFolders(store: Store, userId: string, ids: string): SyncedFolder[] {
  const sql = `
    SELECT id, id AS server_id, name, color, created_at, updated_at
    FROM folders WHERE user_id = ? AND id IN (SELECT value FROM json_each(?))`
  // The table holds ISO text, while devices get milliseconds. `synced_at` is not stored; it is the
  // time of this read.
  return store.all<Row>(sql, userId, ids).map((row) => ({
    ...row,
    created_at: Date.parse(row.created_at),
    updated_at: Date.parse(row.updated_at),
    synced_at: store.now(),
  }))
}

function saveSyncedFolder(
  store: Store,
  userId: string,
  folder: Pick<SyncedFolder, 'id' | 'name' | 'color'> & { createdAt: string; updatedAt: string },
): void {
  // An existing folder keeps its owner and its `created_at`; only name, color and the time of the
  // change are replaced.
  store.run(
    `INSERT INTO folders (id, user_id, name, color, created_at, updated_at)
     VALUES (:id, :userId, :name, :color, :createdAt, :updatedAt)
     ON CONFLICT (id) DO UPDATE SET name = :name, color = :color, updated_at = :updatedAt`,
    { ...folder, userId },
  )
}

function deleteFolder(store: Store, userId: string, id: string): void {
  // With the user in the condition, the id of somebody else's folder deletes nothing.
  store.run('DELETE FROM folders WHERE user_id = ? AND id = ?', userId, id)
}

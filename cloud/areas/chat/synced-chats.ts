/** Chats and their messages, as computers keep them. */
import type { Store } from '@cloud/store/store'
import type { SyncedChat, SyncedMessage } from '@shared/cloud/synced-changes'

const MODEL_PROFILES = ['fast', 'thorough']

type ChatRow = Omit<SyncedChat, 'created_at' | 'updated_at' | 'synced_at'> & { created_at: string; updated_at: string }
type MessageRow = Omit<SyncedMessage, 'created_at' | 'synced_at'> & { created_at: string }

/** `ids` is a JSON list. */
export function listSyncedChats(store: Store, userId: string, ids: string): SyncedChat[] {
  const sql = `
    SELECT id, id AS server_id, coalesce(title, '') AS title, model_profile AS model, sync_scope, created_at, updated_at,
           (SELECT iif(count(*) = 1, max(transcript_id), NULL) FROM chat_sources WHERE chat_session_id = chat_sessions.id)
             AS transcript_id
    FROM chat_sessions WHERE user_id = ? AND id IN (SELECT value FROM json_each(?))`
  return store.all<ChatRow>(sql, userId, ids).map((row) => ({
    ...row,
    created_at: Date.parse(row.created_at),
    updated_at: Date.parse(row.updated_at),
    synced_at: store.now(),
  }))
}

export function saveSyncedChat(
  store: Store,
  userId: string,
  {
    id,
    title,
    model,
    transcript_id,
    createdAt,
    updatedAt,
  }: Pick<SyncedChat, 'id' | 'title' | 'model'> & {
    transcript_id: string | null
    createdAt: string
    updatedAt: string
  },
): void {
  const modelProfile = MODEL_PROFILES.includes(model) ? model : 'fast'
  store.run(
    `INSERT INTO chat_sessions (id, user_id, title, model_profile, created_at, updated_at)
     VALUES (:id, :userId, :title, :modelProfile, :createdAt, :updatedAt)
     ON CONFLICT (id) DO UPDATE SET title = :title, model_profile = :modelProfile, updated_at = :updatedAt`,
    { id, userId, title, modelProfile, createdAt, updatedAt },
  )
  // A recording that is only on the computer is unknown here, and its chat then has no source.
  store.run(
    `INSERT OR IGNORE INTO chat_sources (chat_session_id, transcript_id)
     SELECT ?, transcripts.id FROM transcripts JOIN work_sessions ON work_sessions.id = session_id
     WHERE transcripts.id = ? AND user_id = ?`,
    id,
    transcript_id,
    userId,
  )
}

export function listSyncedMessages(store: Store, userId: string, ids: string): SyncedMessage[] {
  const sql = `
    SELECT message.id, message.id AS server_id, chat_session_id AS session_id, role, content, message.created_at
    FROM chat_messages AS message JOIN chat_sessions AS chat ON chat.id = chat_session_id
    WHERE user_id = ? AND message.id IN (SELECT value FROM json_each(?)) ORDER BY message.rowid`
  return store
    .all<MessageRow>(sql, userId, ids)
    .map((row) => ({ ...row, created_at: Date.parse(row.created_at), synced_at: store.now() }))
}

/** False when the user has no such chat. */
export function saveSyncedMessage(
  store: Store,
  userId: string,
  {
    id,
    session_id,
    role,
    content,
    createdAt,
  }: Omit<SyncedMessage, 'created_at' | 'synced_at' | 'server_id'> & {
    createdAt: string
  },
): boolean {
  const sql = `
    INSERT INTO chat_messages (id, chat_session_id, role, content, created_at)
    SELECT :id, id, :role, :content, :createdAt FROM chat_sessions WHERE id = :sessionId AND user_id = :userId
    ON CONFLICT (id) DO UPDATE SET content = :content`
  return store.run(sql, { id, sessionId: session_id, role, content, createdAt, userId }) > 0
}

export function deleteChatMessage(store: Store, userId: string, id: string): void {
  const sql = `
    DELETE FROM chat_messages WHERE id = ? AND chat_session_id IN (SELECT id FROM chat_sessions WHERE user_id = ?)`
  store.run(sql, id, userId)
}

/** False when the user has no such chat. */
export function setChatSyncScope(store: Store, userId: string, id: string, scope: string): boolean {
  return store.run('UPDATE chat_sessions SET sync_scope = ? WHERE id = ? AND user_id = ?', scope, id, userId) > 0
}

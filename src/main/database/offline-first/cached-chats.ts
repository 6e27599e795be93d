/*
 * Stores AI chats and their messages in SQLite for their owners, and tells whether a chat must
 * stay on this computer. Changes made here come in one at a time through the upserts and soft
 * deletes, while a pull from the cloud arrives through `applyPulledSessions` as one transaction.
 * The pull asks the outbound queue first, so that it does not overwrite a change that has yet to
 * go up. A message carries no user of its own: its owner is found through `session_id` and the
 * `user_id` of the chat.
 */
import type { UserId } from '@shared/ids'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import { normalizeSyncLevel, type SyncLevel } from '@shared/recordings/levels'
import { namesPrivateRecording } from '../cache/cached-transcripts'
import { insertRow } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, transaction } from '../statements'
import { listUnsentScopeFlips } from '../sync/cloud-sync-queue'
import { withoutUnsentChanges } from './outbound-operations'
import {
  isRemoved,
  KEEP_SYNC_MARKS_AND_REVIVE,
  type OfflineFirstInput,
  type Pulled,
  type Removed,
  requireValues,
  softDeleteOwned,
  upsertOwned,
} from './owned-rows'

/**
 * Serves twice: the type of `role` is derived from it, and `upsertMessage` checks against it at
 * run time, where types no longer help.
 */
const ROLES = ['user', 'assistant', 'system'] as const

interface ChatSessionInput extends OfflineFirstInput {
  title?: string
  model?: string
  transcript_id?: string | null
}

/** `sync_scope` comes from the cloud alone: a page changes it through `setChatLevel`. */
type PulledChat = Pulled<ChatSessionInput & { sync_scope?: string }>

/**
 * Has neither `user_id` nor `updated_at`: the chat gives the owner, and `created_at` is the time
 * that the outbound queue compares for a message.
 */
interface ChatMessageInput extends Omit<OfflineFirstInput, 'user_id' | 'updated_at'> {
  session_id: string
  role: (typeof ROLES)[number]
  content: string
}

/**
 * A title or model that is left out is handed on as an empty text, and a missing `transcript_id`
 * as null, so pass the whole chat and not just what changed. `sync_scope` is not among these
 * columns; a pulled one is written by `applyPulledLevels`.
 */
export function upsertSession(db: Db, input: ChatSessionInput): boolean {
  const { id, user_id, title = '', model = '', transcript_id = null } = input
  requireValues('cached-chat-store: upsertSession', { id, user_id })
  return upsertOwned(db, 'cached_ai_chat_sessions', input, { title, model, transcript_id })
}

/** A message belongs to the owner of its chat. That chat need not be here yet, but it must not be another's. */
export function upsertMessage(db: Db, userId: UserId, input: ChatMessageInput): boolean {
  const { id, session_id, server_id, role, content, synced_at, created_at = Date.now() } = input
  requireValues('cached-chat-store: upsertMessage', { id, session_id })
  if (!ROLES.includes(role)) throw new Error(`cached-chat-store: invalid role ${role}`)
  const owner = selectValue<string>(db, 'SELECT user_id FROM cached_ai_chat_sessions WHERE id = ?', session_id)
  // Null means that the chat is not stored yet, which lets the message in. A chat that is only
  // marked as deleted still counts here, and still has its owner.
  if (owner !== null && owner !== userId) return false
  // For an id that exists, the content is replaced but not the role or `created_at`. The WHERE
  // keeps a message in its chat: if `m` is stored under chat `hers`, writing `m` with chat `his`
  // changes nothing.
  return insertRow(
    db,
    'cached_ai_chat_messages',
    { id, session_id, server_id, role, content, created_at, synced_at },
    `(id) DO UPDATE SET content = excluded.content, ${KEEP_SYNC_MARKS_AND_REVIVE}
     WHERE session_id = excluded.session_id`,
  )
}

export function softDeleteSession(db: Db, userId: UserId, id: string): boolean {
  return softDeleteOwned(db, 'cached_ai_chat_sessions', userId, id)
}

export function softDeleteMessage(db: Db, userId: UserId, id: string): boolean {
  // Because of `deleted = 0` a second delete returns false and keeps the first `deleted_at`. A
  // message whose chat is not stored matches nothing either.
  const sql = `
    UPDATE cached_ai_chat_messages SET deleted = 1, deleted_at = ?
    WHERE id = ? AND deleted = 0 AND session_id IN (SELECT id FROM cached_ai_chat_sessions WHERE user_id = ?)`
  return execute(db, sql, Date.now(), id, userId) > 0
}

export function applyPulledSessions(
  db: Db,
  userId: UserId,
  chats: PulledChat[],
  messages: (ChatMessageInput | Removed)[],
): void {
  requireValues('cached-chat-store: applyPulledSessions', { userId })
  transaction(db, () => {
    // Chats go before messages, so that `upsertMessage` finds the owner of a chat that came in the
    // same pull.
    for (const chat of withoutUnsentChanges(db, userId, 'ai_chat_session', chats)) {
      if (isRemoved(chat)) removeChats(db, userId, 'id = @id', { id: chat.id })
      else upsertSession(db, { ...chat, user_id: userId })
    }
    // Takes the unfiltered list, and runs after the upserts because `setChatLevel` only updates
    // rows that exist.
    applyPulledLevels(db, userId, chats)
    for (const message of withoutUnsentChanges(db, userId, 'ai_chat_message', messages)) {
      if (isRemoved(message)) removeMessage(db, userId, message.id)
      else upsertMessage(db, userId, message)
    }
  })
}

/** Also of a chat with other changes that are still to go up. A level that was changed here goes up first. */
function applyPulledLevels(db: Db, userId: UserId, chats: PulledChat[]): void {
  const unsent = listUnsentScopeFlips(db, userId).map(({ payload_json }) => payload_json)
  for (const chat of chats) {
    // The id is looked for anywhere in the text of each unsent payload. A pulled chat without
    // `sync_scope` keeps the level that is stored.
    if (isRemoved(chat) || !chat.sync_scope || unsent.some((payload) => payload.includes(chat.id))) continue
    setChatLevel(db, userId, chat.id, normalizeSyncLevel(chat.sync_scope))
  }
}

/**
 * Leaves `updated_at` alone, so a new level does not move the chat up in `listSessions`. Does
 * nothing for a chat that is missing or belongs to somebody else.
 */
export function setChatLevel(db: Db, userId: UserId, id: string, level: SyncLevel): void {
  execute(db, 'UPDATE cached_ai_chat_sessions SET sync_scope = ? WHERE id = ? AND user_id = ?', level, id, userId)
}

/** What is said about a recording that stays on this computer stays with it. */
export function isPrivateChat(db: Db, userId: UserId, id: string): boolean {
  const sql = 'SELECT transcript_id, sync_scope FROM cached_ai_chat_sessions WHERE id = ? AND user_id = ?'
  const chat = selectRow<{ transcript_id: string | null; sync_scope: SyncLevel | null }>(db, sql, id, userId)
  // One that is not here may have been made private all the same.
  if (!chat) return namesPrivateRecording(db, userId, [id])
  const { transcript_id: transcriptId, sync_scope: level } = chat
  // Either sign is enough by itself, whatever the other says: a chat at level `local` is private
  // even when it is about no recording.
  if (level === 'local' || isLocalOnlyTranscriptId(transcriptId)) return true
  return transcriptId !== null && namesPrivateRecording(db, userId, [transcriptId])
}

/** The recording that a chat is about, under the id that it has by now. */
export function getTranscriptIdOfChat(db: Db, userId: UserId, id: string): string | null {
  // Null both for a chat about no recording and for one that is not stored for this user.
  return selectValue(db, 'SELECT transcript_id FROM cached_ai_chat_sessions WHERE id = ? AND user_id = ?', id, userId)
}

/** Of recordings that are deleted for good. `ids` is a JSON list. */
export function forgetChatsAbout(db: Db, userId: UserId, ids: string): void {
  removeChats(db, userId, 'transcript_id IN (SELECT value FROM json_each(@ids))', { ids })
}

/** With their messages, and with what was still to be sent of both. */
function removeChats(db: Db, userId: UserId, condition: string, values: Record<string, string>): void {
  // `condition` becomes part of the SQL, so it must be fixed text from this code; what varies goes
  // into `values` as named parameters.
  const chats = `SELECT id FROM cached_ai_chat_sessions WHERE user_id = @userId AND ${condition}`
  const messages = `SELECT id FROM cached_ai_chat_messages WHERE session_id IN (${chats})`
  const operations = `
    DELETE FROM outbound_operation_queue WHERE user_id = @userId AND (
      (entity_type = 'ai_chat_session' AND entity_id IN (${chats}))
      OR (entity_type = 'ai_chat_message' AND entity_id IN (${messages}))
    )`
  // The order matters: the operations are found through the messages and chats, and the messages
  // through the chats. Were the chats deleted first, the other two statements would find nothing
  // and leave their rows behind.
  const statements = [
    operations,
    `DELETE FROM cached_ai_chat_messages WHERE session_id IN (${chats})`,
    `DELETE FROM cached_ai_chat_sessions WHERE user_id = @userId AND ${condition}`,
  ]
  for (const sql of statements) execute(db, sql, { ...values, userId })
}

/**
 * Deletes the row itself, unlike `softDeleteMessage`, since the cloud has already let go of the
 * message.
 */
function removeMessage(db: Db, userId: UserId, id: string): void {
  const sql = `
    DELETE FROM cached_ai_chat_messages
    WHERE id = ? AND session_id IN (SELECT id FROM cached_ai_chat_sessions WHERE user_id = ?)`
  execute(db, sql, id, userId)
}

/** The last changed first. */
export function listSessions(db: Db, userId: UserId): Required<ChatSessionInput>[] {
  const sql = 'SELECT * FROM cached_ai_chat_sessions WHERE user_id = ? AND deleted = 0 ORDER BY updated_at DESC'
  return selectAll(db, sql, userId)
}

/** Oldest first. */
export function listMessages(db: Db, userId: UserId, sessionId: string): Required<ChatMessageInput>[] {
  // Messages with the same `created_at` come in the order of their `rowid`, so the list does not
  // change between reads.
  const sql = `
    SELECT message.* FROM cached_ai_chat_messages message JOIN cached_ai_chat_sessions chat ON chat.id = session_id
    WHERE chat.id = ? AND user_id = ? AND message.deleted = 0 ORDER BY message.created_at, message.rowid`
  return selectAll(db, sql, sessionId, userId)
}

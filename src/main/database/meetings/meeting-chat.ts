/*
 * Keeps the chat of a meeting in the local database, under the key that meetingKeyOf derives from
 * the meeting's id. Saving makes sure that the session exists before it writes a message, and
 * clearing lists the messages and deletes them one by one. Deletion also covers the copy in the
 * recording's chat and, for a meeting processed in the cloud, queues the removal there within the
 * same transaction.
 */
import type { MeetingChatMessageRow } from '@bridge/namespaces/meeting-chat'
import type { UserId } from '@shared/ids'
import { localChatIdOfMeeting } from '@shared/recordings/meeting-chat-id'
import { insertRow, replacing } from '../rows'
import { type Db, execute, selectAll, transaction } from '../statements'
import { enqueueChatMessageDeletion } from '../sync/cloud-sync-queue'
import { ensureMeetingSessionExists, getMeetingSession, meetingKeyOf } from './meeting-sessions'

/**
 * A message saved again under its id gets a new created_at as well, so it moves to the end of the
 * list.
 */
export function saveChatMessage(db: Db, meetingId: string, message: Omit<MeetingChatMessageRow, 'created_at'>): void {
  const row = { ...message, session_id: meetingKeyOf(meetingId), created_at: Date.now() }
  transaction(db, () => {
    ensureMeetingSessionExists(db, meetingId)
    insertRow(db, 'meeting_chat_messages', row, `(id) ${replacing('session_id', 'role', 'content', 'created_at')}`)
  })
}

export function listChatMessages(db: Db, meetingId: string): MeetingChatMessageRow[] {
  // rowid settles the order of messages saved in the same millisecond.
  const sql =
    'SELECT id, role, content, created_at FROM meeting_chat_messages WHERE session_id = ? ORDER BY created_at, rowid'
  return selectAll(db, sql, meetingKeyOf(meetingId))
}

/** With its copy in the chat of the recording, here and in the cloud. */
export function deleteChatMessage(db: Db, userId: UserId, meetingId: string, messageId: string): void {
  const copy = [localChatIdOfMeeting(meetingId), messageId]
  transaction(db, () => {
    execute(db, 'DELETE FROM meeting_chat_messages WHERE session_id = ? AND id = ?', meetingKeyOf(meetingId), messageId)
    execute(db, 'DELETE FROM local_chat_messages WHERE session_id = ? AND id = ?', copy)
    if (getMeetingSession(db, meetingId)?.processing_scope === 'cloud')
      enqueueChatMessageDeletion(db, userId, messageId)
  })
}

export function clearChatMessages(db: Db, userId: UserId, meetingId: string): void {
  transaction(db, () => {
    // Deletes through deleteChatMessage because a single DELETE on this table would leave the
    // copies behind.
    for (const { id } of listChatMessages(db, meetingId)) deleteChatMessage(db, userId, meetingId, id)
  })
}

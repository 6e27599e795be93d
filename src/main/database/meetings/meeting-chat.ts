import type { MeetingChatMessageRow } from '@bridge/namespaces/meeting-chat'
import { insertRow, replacing } from '../rows'
import { type Db, execute, selectAll, transaction } from '../statements'
import { ensureMeetingSessionExists, meetingKeyOf } from './meeting-sessions'

export function saveChatMessage(db: Db, meetingId: string, message: Omit<MeetingChatMessageRow, 'created_at'>): void {
  const row = { ...message, session_id: meetingKeyOf(meetingId), created_at: Date.now() }
  transaction(db, () => {
    ensureMeetingSessionExists(db, meetingId)
    insertRow(db, 'meeting_chat_messages', row, `(id) ${replacing('session_id', 'role', 'content', 'created_at')}`)
  })
}

export function listChatMessages(db: Db, meetingId: string): MeetingChatMessageRow[] {
  const sql =
    'SELECT id, role, content, created_at FROM meeting_chat_messages WHERE session_id = ? ORDER BY created_at, rowid'
  return selectAll(db, sql, meetingKeyOf(meetingId))
}

export function deleteChatMessage(db: Db, meetingId: string, messageId: string): void {
  execute(db, 'DELETE FROM meeting_chat_messages WHERE session_id = ? AND id = ?', meetingKeyOf(meetingId), messageId)
}

export function clearChatMessages(db: Db, meetingId: string): void {
  execute(db, 'DELETE FROM meeting_chat_messages WHERE session_id = ?', meetingKeyOf(meetingId))
}

import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import type { MeetingChatSaveInput, SavedChatMessage, TranscriptChatMessage } from '@shared/cloud/meeting-chat'

export function insertChatMessage(store: Store, streamingSessionId: string, message: MeetingChatSaveInput) {
  const saved: SavedChatMessage = { id: message.id ?? randomUUID(), createdAt: store.timeIn(0) }
  const { role, content, model = null, inputChars = null, outputChars = null } = message
  store.run(
    `INSERT INTO meeting_chat_messages (id, streaming_session_id, role, content, model, input_chars, output_chars, created_at)
     VALUES (:id, :streamingSessionId, :role, :content, :model, :inputChars, :outputChars, :createdAt)`,
    { ...saved, streamingSessionId, role, content, model, inputChars, outputChars },
  )
  return saved
}

/** Does nothing when the user has no such message. */
export function deleteChatMessage(store: Store, userId: string, id: string): void {
  const ofUser = 'SELECT id FROM streaming_sessions WHERE user_id = ?'
  store.run(`DELETE FROM meeting_chat_messages WHERE id = ? AND streaming_session_id IN (${ofUser})`, id, userId)
}

/** Oldest first. */
export function listChatOfRecording(store: Store, workSessionId: string): TranscriptChatMessage[] {
  return store.all(
    `SELECT role, content, message.created_at AS createdAt
     FROM meeting_chat_messages message JOIN work_sessions session USING (streaming_session_id)
     WHERE session.id = ? ORDER BY message.rowid`,
    workSessionId,
  )
}
